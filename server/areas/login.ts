import type { Extended, Routes } from '../kernel'
import type { PasswordReply, SignInReply, StillOpen } from '@/wire/login'
import { wholeText } from '@/common/foreign'
import { withFields } from '../kernel'
import { Refusal } from '../refusal'
import { addUser, findAccount, mustBeFree, telephoneOf } from '../signIn/accounts'
import { forgetTries, judge } from '../signIn/attempts'
import { takeCode } from '../signIn/codes'
import { noteProof, rememberDevice } from '../signIn/devices'
import { takeOneTap } from '../signIn/oneTap'
import { makeVerifier, matches, saltOf, WRONG_PASSWORD } from '../signIn/passwords'
import { unseal } from '../signIn/sealed'
import { deviceOf, endSession, endSessionsOf, guesserOf } from '../signIn/sessions'
import { signIn, signInWithPassword } from '../signIn/signIn'
import { loginOf, setPassword } from '../world/logins'
import { saltOfPartner } from '../world/partners'
import { usersByTelephone } from '../world/people'
import { addSession, sessionOf } from '../world/sessions'

const RANDOM_AROUND_TOKEN = 6
const LONGEST_NAME = 16

const saltFor = (account: string) => {
  const user = findAccount(account)
  return (user ? loginOf(user.id)?.salt : saltOfPartner('kvt', account)) ?? saltOf(user?.telephone ?? account)
}

/** Whoever has proved a number owns its account, not that of somebody who is only called so. */
function registered(telephone: string) {
  const user = usersByTelephone(telephone).at(0)
  if (!user)
    throw new Refusal('该手机号未注册')
  return user
}

export function login(route: Routes) {
  /** What a password of this account is transformed with before it is sent */
  route.open.get('/user/salt', ({ fields }): string => saltFor(fields.text('account').trim()))

  route.open.post('/user/login', (visit): Extended<PasswordReply> => {
    const user = findAccount(visit.fields.text('telephone').trim())
    if (!user)
      throw new Refusal(WRONG_PASSWORD)
    judge(`user ${user.id} ${guesserOf(user.id, visit)}`, matches(visit.fields.text('password'), loginOf(user.id)), WRONG_PASSWORD)
    return signInWithPassword(user, visit)
  })

  route.open.once.post('/user/loginByCode', (visit): Extended<SignInReply> => {
    const telephone = telephoneOf(visit.fields.text('telephone').trim())
    takeCode('login', telephone, visit.fields.text('code'), visit)
    return signIn(registered(telephone), visit)
  })

  route.open.post('/user/loginQuick', (visit): Extended<SignInReply> => {
    const telephone = takeOneTap(visit.fields.text('accessToken'), visit.fields.text('openid'))
    return signIn(registered(telephone), visit)
  })

  route.open.once.post('/user/register', (visit): Extended<SignInReply> => {
    const { fields } = visit
    const telephone = fields.text('telephone').trim()
    const name = wholeText(fields.filled('name', '请输入昵称').slice(0, LONGEST_NAME))
    mustBeFree(telephone)
    const verifier = makeVerifier(fields.text('password'), saltFor(telephone))
    takeCode('register', telephone, fields.text('code'), visit)
    const user = addUser({ name, telephone })
    setPassword(user.id, verifier)
    return withFields(user, { token: addSession(user.id, 'registration', '') })
  })

  route.open.once.post('/user/forgot', (visit) => {
    const { fields } = visit
    const telephone = fields.text('telephone').trim()
    const user = registered(telephone)
    const verifier = makeVerifier(fields.text('password'), saltFor(telephone))
    takeCode('forgot', telephone, fields.text('code', ''), visit)
    setPassword(user.id, verifier)
    // Somebody else may have signed in with the old one.
    endSessionsOf(user.id)
    rememberDevice(user.id, deviceOf(visit).cid)
    noteProof(user.id, visit)
    forgetTries(`user ${user.id} `)
  })

  route.get('/user/logout', ({ session }): void => endSession(session))

  /** Whether a remembered account's token still opens it. It comes reversed, between random signs, and encrypted. */
  route.post('/user/switchAccount', ({ fields }): StillOpen => {
    const text = [...unseal(fields.text('cutEncrypt'))].reverse().join('')
    return { flag: !!sessionOf(text.slice(RANDOM_AROUND_TOKEN, -RANDOM_AROUND_TOKEN)) }
  })
}
