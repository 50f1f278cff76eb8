import type { ExtendedReply, Routes } from '../kernel'
import type { PasswordReply, SignInReply, TokenState } from '@/wire/login'
import { removeLoneSurrogates } from '@/common/untrusted'
import { MAX_NAME_LENGTH } from '@/wire/user'
import { createReplyWithExtraFields } from '../kernel'
import { Refusal } from '../refusal'
import { addUser, ensureTelephoneCanRegister, findByTelephoneOrName, replaceNameWithTelephone } from '../signIn/accounts'
import { clearAttemptsByPrefix, ensureRightAndNotLocked } from '../signIn/attempts'
import { redeemCode } from '../signIn/codes'
import { decrypt } from '../signIn/decrypt'
import { rememberDevice, rememberRecentPasswordReset } from '../signIn/devices'
import { redeemOneTapToken } from '../signIn/oneTap'
import { createVerifierFromSentHash, derivePasswordSalt, isRightPasswordHash, WRONG_PASSWORD } from '../signIn/passwords'
import { endSession, endSessionsOf, identifyDeviceAndSetCookie, knownDeviceIdOrOthers } from '../signIn/sessions'
import { signIn, signInOrRequireCode } from '../signIn/signIn'
import { partnerPasswordSaltOf } from '../world/partners'
import { findPasswordVerifier, setPassword } from '../world/passwords'
import { usersByTelephone } from '../world/people'
import { findSessionByToken, issueSessionToken } from '../world/sessions'

const PADDING_LENGTH = 6

const findPasswordSalt = (account: string) => {
  const user = findByTelephoneOrName(account)
  return (user ? findPasswordVerifier(user.id)?.salt : partnerPasswordSaltOf('kvt', account)) ?? derivePasswordSalt(user?.telephone ?? account)
}

/**
 * Returns the user with this telephone number; throws if there is none. Doesn't search by name, because a user could be
 * called like somebody's number.
 */
function getUserByTelephone(telephone: string) {
  const user = usersByTelephone(telephone).at(0)
  if (!user)
    throw new Refusal('该手机号未注册')
  return user
}

/** Signs users in and out, registers new ones, and resets forgotten passwords. */
export function signInAndRegistrationRoutes(route: Routes) {
  /** Returns the salt with which the app hashes the password of an account before sending it. */
  route.open.get('/user/salt', ({ fields }): string => findPasswordSalt(fields.text('account').trim()))

  route.open.post('/user/login', (context): ExtendedReply<PasswordReply> => {
    const user = findByTelephoneOrName(context.fields.text('telephone').trim())
    if (!user)
      throw new Refusal(WRONG_PASSWORD)
    ensureRightAndNotLocked(`user ${user.id} ${knownDeviceIdOrOthers(user.id, context)}`, isRightPasswordHash(context.fields.text('password'), findPasswordVerifier(user.id)), WRONG_PASSWORD)
    return signInOrRequireCode(user, context)
  })

  route.open.once.post('/user/loginByCode', (context): ExtendedReply<SignInReply> => {
    const telephone = replaceNameWithTelephone(context.fields.text('telephone').trim())
    redeemCode('login', telephone, context.fields.text('code'), context)
    return signIn(getUserByTelephone(telephone), context)
  })

  route.open.post('/user/loginQuick', (context): ExtendedReply<SignInReply> => {
    const telephone = redeemOneTapToken(context.fields.text('accessToken'), context.fields.text('openid'))
    return signIn(getUserByTelephone(telephone), context)
  })

  route.open.once.post('/user/register', (context): ExtendedReply<SignInReply> => {
    const { fields } = context
    const telephone = fields.text('telephone').trim()
    const name = removeLoneSurrogates(fields.requiredLine('name', '请输入昵称').slice(0, MAX_NAME_LENGTH))
    ensureTelephoneCanRegister(telephone)
    const verifier = createVerifierFromSentHash(fields.text('password'), findPasswordSalt(telephone))
    redeemCode('register', telephone, fields.text('code'), context)
    const user = addUser({ name, telephone })
    setPassword(user.id, verifier)
    return createReplyWithExtraFields(user, { token: issueSessionToken(user.id, 'registration', '') })
  })

  route.open.once.post('/user/forgot', (context) => {
    const { fields } = context
    const telephone = fields.text('telephone').trim()
    const user = getUserByTelephone(telephone)
    const verifier = createVerifierFromSentHash(fields.text('password'), findPasswordSalt(telephone))
    redeemCode('forgot', telephone, fields.text('code', ''), context)
    setPassword(user.id, verifier)
    // Signs out all devices: a stranger may have signed in with the old password.
    endSessionsOf(user.id)
    rememberDevice(user.id, identifyDeviceAndSetCookie(context).cid)
    rememberRecentPasswordReset(user.id, context)
    clearAttemptsByPrefix(`user ${user.id} `)
  })

  route.get('/user/logout', ({ session }): void => endSession(session))

  /**
   * Returns whether the token of another account, which the app remembers for switching accounts, is still valid. The
   * token is sent reversed, between random characters, and encrypted.
   */
  route.post('/user/switchAccount', ({ fields }): TokenState => {
    const text = [...decrypt(fields.text('cutEncrypt'))].reverse().join('')
    return { flag: !!findSessionByToken(text.slice(PADDING_LENGTH, -PADDING_LENGTH)) }
  })
}
