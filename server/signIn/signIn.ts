import type { Extended, Visit } from '../kernel'
import type { User } from '../world/people'
import type { PasswordReply, SignInReply } from '@/wire/login'
import { get_mobile_js } from '@/common/texts/masks'
import { withFields } from '../kernel'
import { Refusal } from '../refusal'
import { isUsual, rememberDevice, takeProof } from './devices'
import { deviceOf, openSession } from './sessions'

const refuseBanned = (user: Readonly<User>) => {
  if (user.banned)
    throw new Refusal('您的账号已被系统禁用，请联系管理员')
}

/** The reply that every way of signing in ends with */
export function signIn(user: Readonly<User>, visit: Visit, device = deviceOf(visit)): Extended<SignInReply & PasswordReply> {
  refuseBanned(user)
  rememberDevice(user.id, device.cid)
  return withFields({ ...user, isLogin: true }, { token: openSession(user.id, device) })
}

/** A right password on an installation that the account doesn't know isn't enough: a code must follow. */
export function signInWithPassword(user: Readonly<User>, visit: Visit): Extended<PasswordReply> {
  refuseBanned(user)
  const device = deviceOf(visit)
  return isUsual(user.id, device.cid) || takeProof(user.id, visit) ? signIn(user, visit, device) : withFields({ isLogin: false, telephone: get_mobile_js(user.telephone) }, {})
}
