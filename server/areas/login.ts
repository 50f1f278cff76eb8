import type { ExtendedReply, Routes } from '../kernel'
import type { PasswordReply, SignInReply, TokenState } from '@/wire/login'
import { removeLoneSurrogates } from '@/common/untrusted'
import { MAX_NAME_LENGTH } from '@/wire/user'
import { createReplyWithFields } from '../kernel'
import { Refusal } from '../refusal'
import { addUser, ensureTelephoneIsFree, findUserBySignInName, telephoneOf } from '../signIn/accounts'
import { checkAttempt, clearAttempts } from '../signIn/attempts'
import { redeemCode } from '../signIn/codes'
import { decrypt } from '../signIn/decrypt'
import { rememberDevice, rememberPasswordReset } from '../signIn/devices'
import { redeemOneTapToken } from '../signIn/oneTap'
import { createVerifierFromHash, isRightPassword, passwordSaltOf, WRONG_PASSWORD } from '../signIn/passwords'
import { attemptSourceOf, describeDevice, endSession, endSessionsOf } from '../signIn/sessions'
import { signIn, signInWithPassword } from '../signIn/signIn'
import { saltOfPartner } from '../world/partners'
import { passwordVerifierOf, setPassword } from '../world/passwords'
import { usersByTelephone } from '../world/people'
import { createSession, findSession } from '../world/sessions'

const PADDING_LENGTH = 6

const saltFor = (account: string) => {
  const user = findUserBySignInName(account)
  return (user ? passwordVerifierOf(user.id)?.salt : saltOfPartner('kvt', account)) ?? passwordSaltOf(user?.telephone ?? account)
}

/** The user with this telephone number. Not by name: a user could be called like somebody's number. */
function getUserByTelephone(telephone: string) {
  const user = usersByTelephone(telephone).at(0)
  if (!user)
    throw new Refusal('该手机号未注册')
  return user
}

export function signInRoutes(route: Routes) {
  /** Returns the salt for hashing an account's password before it is sent. */
  route.open.get('/user/salt', ({ fields }): string => saltFor(fields.text('account').trim()))

  route.open.post('/user/login', (context): ExtendedReply<PasswordReply> => {
    const user = findUserBySignInName(context.fields.text('telephone').trim())
    if (!user)
      throw new Refusal(WRONG_PASSWORD)
    checkAttempt(`user ${user.id} ${attemptSourceOf(user.id, context)}`, isRightPassword(context.fields.text('password'), passwordVerifierOf(user.id)), WRONG_PASSWORD)
    return signInWithPassword(user, context)
  })

  route.open.once.post('/user/loginByCode', (context): ExtendedReply<SignInReply> => {
    const telephone = telephoneOf(context.fields.text('telephone').trim())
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
    ensureTelephoneIsFree(telephone)
    const verifier = createVerifierFromHash(fields.text('password'), saltFor(telephone))
    redeemCode('register', telephone, fields.text('code'), context)
    const user = addUser({ name, telephone })
    setPassword(user.id, verifier)
    return createReplyWithFields(user, { token: createSession(user.id, 'registration', '') })
  })

  route.open.once.post('/user/forgot', (context) => {
    const { fields } = context
    const telephone = fields.text('telephone').trim()
    const user = getUserByTelephone(telephone)
    const verifier = createVerifierFromHash(fields.text('password'), saltFor(telephone))
    redeemCode('forgot', telephone, fields.text('code', ''), context)
    setPassword(user.id, verifier)
    // Somebody else may have signed in with the old password.
    endSessionsOf(user.id)
    rememberDevice(user.id, describeDevice(context).cid)
    rememberPasswordReset(user.id, context)
    clearAttempts(`user ${user.id} `)
  })

  route.get('/user/logout', ({ session }): void => endSession(session))

  /**
   * Whether the token of a remembered account is still valid. It's sent reversed, padded with random characters, and
   * encrypted.
   */
  route.post('/user/switchAccount', ({ fields }): TokenState => {
    const text = [...decrypt(fields.text('cutEncrypt'))].reverse().join('')
    return { flag: !!findSession(text.slice(PADDING_LENGTH, -PADDING_LENGTH)) }
  })
}
