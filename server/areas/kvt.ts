/*
 * Signs users in with accounts of a partner platform, links such accounts to existing users, and
 * serves the daily tasks and bot checks. Sign-in works by telephone code, which can also create
 * the user here, or by the partner's password; both ways end in `signIn`. Later requests find the
 * partner account through the link, and a user without one gets empty account details. The bot
 * question depends on nothing but the user's id, so the route that asks it and the route that
 * checks the answer agree without storing anything.
 */
import type { ExtendedReply, Routes } from '../kernel'
import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import type { AccountExists, KvtToken, SignInReply } from '@/wire/login'
import type { KvtUser, KvtVipUser, QvVip } from '@/wire/user'
import { randomBytes } from 'node:crypto'
import { adTaskProgressOf, checkInInfoOf } from '../promotions/tasks'
import { Refusal } from '../refusal'
import { redeemCaptchaProof } from '../signIn/captcha'
import { redeemCode } from '../signIn/codes'
import { decrypt } from '../signIn/decrypt'
import { limitAnonymousLookups } from '../signIn/lookupLimits'
import { authenticatePartnerByPasswordHash, findLinkedOrMatchingUserByTelephone, findOrCreateLinkedUser, findOrCreatePartnerUser, linkPartner } from '../signIn/partner'
import { createVerifierFromPassword } from '../signIn/passwords'
import { signIn } from '../signIn/signIn'
import { linkedPartnerOf, membershipDaysLeft, partnersByTelephone } from '../world/partners'
import { setPassword } from '../world/passwords'

function getQuorvelAccount(telephone: string) {
  // The lookup key is the partner's name, a space and the number with its area code. If several
  // accounts share the number, the first one is taken.
  const account = partnersByTelephone(`kvt ${telephone}`).at(0)
  if (!account)
    throw new Refusal('该手机号未注册Quorvel账号')
  return account
}

/** Signs users in with their accounts at the sister platform. */
export function sisterPlatformSignInRoutes(route: Routes) {
  /**
   * Whether a telephone number has a user here. If not, the app asks for a new password before it signs in with a code.
   */
  route.open.get('/user/userIsExist', ({ fields, request }): AccountExists => {
    // Runs before the number is decrypted or looked up, so a caller who is stopped here learns
    // nothing about it.
    limitAnonymousLookups(request.ip)
    // Only the number itself is encrypted; the area code comes in plain text. `/kvt/authCodeLogin`
    // joins them in the same way, so both routes look for the same key.
    const telephone = fields.text('areaCode', '') + decrypt(fields.text('telephone'))
    return { isRegister: !!findLinkedOrMatchingUserByTelephone('kvt', telephone) }
  })

  route.open.once.post('/kvt/authCodeLogin', async (context): Promise<ExtendedReply<SignInReply>> => {
    const { fields } = context
    const telephone = fields.text('areaCode', '') + decrypt(fields.text('telephone'))
    // A known number needs just the code. It is redeemed before `findOrCreatePartnerUser`, so a
    // wrong code creates no user.
    if (findLinkedOrMatchingUserByTelephone('kvt', telephone)) {
      redeemCode('kvtCode', telephone, fields.text('code'), context)
      return signIn(findOrCreatePartnerUser('kvt', telephone), context)
    }
    const password = decrypt(fields.requiredLine('password', '请设置Mivora登录密码'))
    // Compared before the code is redeemed, so after a mistyped repetition the same code can still
    // be used.
    if (password !== decrypt(fields.text('mvrxPwd', '')))
      throw new Refusal('俩次密码不一致')
    redeemCode('kvtCode', telephone, fields.text('code'), context)
    // Awaited before the user is created, so a failure here leaves no user without a password.
    // From here on nothing is awaited until the password is set, and `findOrCreatePartnerUser`
    // also copes with a user who was created for this number during the wait.
    const verifier = await createVerifierFromPassword(password, telephone)
    const user = findOrCreatePartnerUser('kvt', telephone)
    setPassword(user.id, verifier)
    return signIn(user, context)
  })

  route.open.post('/kvt/authLogin', (context): ExtendedReply<SignInReply> => {
    const account = authenticatePartnerByPasswordHash('kvt', context.fields.text('telephone').trim(), context.fields.text('password'), context)
    return signIn(findOrCreateLinkedUser(account), context)
  })
}

/** Links accounts at the sister platform, and returns the linked account and its membership. */
export function sisterPlatformAccountRoutes(route: Routes) {
  route.get('/kvt/kvtUser', ({ actor }): KvtUser => {
    const account = linkedPartnerOf('kvt', actor.id)
    return { kvtUsername: account?.username ?? '', name: account?.name ?? '', telephone: account?.telephone ?? '' }
  })

  // The flag needs at least part of a day left: exactly 0 counts as no membership.
  route.get('/kvt/getUserVipByUid', ({ actor }): QvVip => ({ flag: membershipDaysLeft(linkedPartnerOf('kvt', actor.id)) > 0 }))

  /** The app expects this record in a second `data` inside the first, as the sister platform returns it. */
  route.post('/kvt/getVipUserInfo', ({ actor }): { data: KvtVipUser } => {
    const account = linkedPartnerOf('kvt', actor.id)
    return { data: { autoDays: membershipDaysLeft(account), convertNum: account?.convertNum ?? 0 } }
  })

  route.post('/kvt/generateKvt', ({ actor }): KvtToken => {
    if (!linkedPartnerOf('kvt', actor.id))
      throw new Refusal('您还未绑定Quorvel帐号')
    // The 24 random bytes become 32 base64url characters, with no padding.
    return { tokenHead: 'Bearer ', token: randomBytes(24).toString('base64url') }
  })

  // The partner's password is checked while the argument is evaluated, so a failure leaves the
  // existing links untouched.
  route.post('/kvt/bind', (request): void =>
    linkPartner(authenticatePartnerByPasswordHash('kvt', request.fields.text('kvtUsername').trim(), request.fields.text('password'), request), request.actor.id))

  route.post('/kvt/telephoneBind', (request) => {
    const { actor, fields } = request
    const telephone = fields.text('area_code', '') + fields.text('telephone')
    // The code comes before the account lookup, so only someone who holds a valid code for the
    // number is told that it has no account.
    redeemCode('boundKvtCode', telephone, fields.text('code'), request)
    linkPartner(getQuorvelAccount(telephone), actor.id)
  })
}

/** Simple questions that keep bots from doing the tasks that are rewarded */
const QUESTIONS = [['3 + 5 = ?', '8'], ['7 × 2 = ?', '14'], ['20 - 9 = ?', '11']] as const
/**
 * The same id always gives the same question: for id 7, 7 % 3 = 1 selects '7 × 2 = ?' and '14'.
 * Reordering or extending the list changes the expected answer for users who have already been
 * asked.
 */
const questionFor = ({ id }: { id: number }) => QUESTIONS[id % QUESTIONS.length]

/** Returns the progress with the daily tasks: advertisements and check-ins. */
export function dailyTaskProgressRoutes(route: Routes) {
  route.get('/kvt/taskProgress', ({ actor, fields }): TaskProgress => ({ ...adTaskProgressOf(actor.id, fields.line('deviceId', '')), q: questionFor(actor)[0], desc: '' }))
  route.get('/userSign/userSignInfo', ({ actor }): SignInfo => checkInInfoOf(actor.id))
}

/** Checks that the user isn't a bot. The question comes with `/kvt/taskProgress`. */
export function humanCheckRoutes(route: Routes) {
  route.post('/kvt/aliVerifyCaptcha', ({ fields }): void => redeemCaptchaProof(fields.text('captchaVerifyParam', '')))
  route.get('/kvt/verifyAnswer', ({ actor, fields }) => {
    // Compares text, not numbers: ' 14 ' passes after trimming, but '14.0' doesn't.
    if (fields.text('answer').trim() !== questionFor(actor)[1])
      throw new Refusal('答案错误，请重新输入')
  })
}
