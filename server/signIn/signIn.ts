import type { ExtendedReply, RequestContext } from '../kernel'
import type { User } from '../world/people'
import type { PasswordReply, SignInReply } from '@/wire/login'
import { get_mobile_js } from '@/common/texts/masks'
import { createReplyWithFields } from '../kernel'
import { Refusal } from '../refusal'
import { consumePasswordReset, isTrustedDevice, rememberDevice } from './devices'
import { describeDevice, openSession } from './sessions'

const ensureNotBanned = (user: Readonly<User>) => {
  if (user.banned)
    throw new Refusal('您的账号已被系统禁用，请联系管理员')
}

/** Signs a user in and creates the reply; every way of signing in ends here. */
export function signIn(user: Readonly<User>, context: RequestContext, device = describeDevice(context)): ExtendedReply<SignInReply & PasswordReply> {
  ensureNotBanned(user)
  rememberDevice(user.id, device.cid)
  return createReplyWithFields({ ...user, isLogin: true }, { token: openSession(user.id, device) })
}

/** Signs in after a right password. On an installation that the user hasn't signed in on before, a code must follow. */
export function signInWithPassword(user: Readonly<User>, context: RequestContext): ExtendedReply<PasswordReply> {
  ensureNotBanned(user)
  const device = describeDevice(context)
  return isTrustedDevice(user.id, device.cid) || consumePasswordReset(user.id, context) ? signIn(user, context, device) : createReplyWithFields({ isLogin: false, telephone: get_mobile_js(user.telephone) }, {})
}
