import type { ExtendedReply, RequestContext } from '../kernel'
import type { User } from '../world/people'
import type { PasswordReply, SignInReply } from '@/wire/login'
import { get_mobile_js } from '@/common/texts/masks'
import { createReplyWithExtraFields } from '../kernel'
import { Refusal } from '../refusal'
import { consumeRecentPasswordReset, isFirstOrKnownDevice, rememberDevice } from './devices'
import { identifyDeviceAndSetCookie, replaceSessionOfSameKind } from './sessions'

const ensureNotBanned = (user: Readonly<User>) => {
  if (user.banned)
    throw new Refusal('您的账号已被系统禁用，请联系管理员')
}

/**
 * Creates a session for a user and the reply with its token; throws if the account is disabled. All ways of signing in
 * end here.
 */
export function signIn(user: Readonly<User>, context: RequestContext, device = identifyDeviceAndSetCookie(context)): ExtendedReply<SignInReply & PasswordReply> {
  ensureNotBanned(user)
  rememberDevice(user.id, device.cid)
  return createReplyWithExtraFields({ ...user, isLogin: true }, { token: replaceSessionOfSameKind(user.id, device) })
}

/** Signs in a user whose password was right. On a new device, only returns that a code is required, too. */
export function signInOrRequireCode(user: Readonly<User>, context: RequestContext): ExtendedReply<PasswordReply> {
  ensureNotBanned(user)
  const device = identifyDeviceAndSetCookie(context)
  return isFirstOrKnownDevice(user.id, device.cid) || consumeRecentPasswordReset(user.id, context) ? signIn(user, context, device) : createReplyWithExtraFields({ isLogin: false, telephone: get_mobile_js(user.telephone) }, {})
}
