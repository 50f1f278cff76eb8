import type { Extended, Routes } from '../kernel'
import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import type { AccountExists, KvtToken, SignInReply } from '@/wire/login'
import type { KvtUser, KvtVipUser, QvVip } from '@/wire/user'
import { randomBytes } from 'node:crypto'
import { progressOf, signInfoOf } from '../promotions/tasks'
import { Refusal } from '../refusal'
import { takeCaptcha } from '../signIn/captcha'
import { takeCode } from '../signIn/codes'
import { strangerMayLookUp } from '../signIn/lookups'
import { bindPartner, joinByTelephone, joinFromPartner, provenPartner, userOfTelephone } from '../signIn/partner'
import { verifierOf } from '../signIn/passwords'
import { unseal } from '../signIn/sealed'
import { signIn } from '../signIn/signIn'
import { setPassword } from '../world/logins'
import { boundPartner, memberDays, partnersByTelephone } from '../world/partners'

function accountOfTelephone(telephone: string) {
  const account = partnersByTelephone(`kvt ${telephone}`).at(0)
  if (!account)
    throw new Refusal('该手机号未注册Quorvel账号')
  return account
}

/** Questions that tell people from programs */
const QUESTIONS = [['3 + 5 = ?', '8'], ['7 × 2 = ?', '14'], ['20 - 9 = ?', '11']] as const
const questionFor = ({ id }: { id: number }) => QUESTIONS[id % QUESTIONS.length]

export function kvt(route: Routes) {
  /** Whether the number of a code sign-in leads to a user; without one a password is set first. */
  route.open.get('/user/userIsExist', ({ fields, request }): AccountExists => {
    strangerMayLookUp(request.ip)
    const telephone = fields.text('areaCode', '') + unseal(fields.text('telephone'))
    return { isRegister: !!userOfTelephone('kvt', telephone) }
  })

  route.open.once.post('/kvt/authCodeLogin', async (visit): Promise<Extended<SignInReply>> => {
    const { fields } = visit
    const telephone = fields.text('areaCode', '') + unseal(fields.text('telephone'))
    if (userOfTelephone('kvt', telephone)) {
      takeCode('kvtCode', telephone, fields.text('code'), visit)
      return signIn(joinByTelephone('kvt', telephone), visit)
    }
    const password = unseal(fields.filled('password', '请设置Mivora登录密码'))
    if (password !== unseal(fields.text('mvrxPwd', '')))
      throw new Refusal('俩次密码不一致')
    takeCode('kvtCode', telephone, fields.text('code'), visit)
    const verifier = await verifierOf(password, telephone)
    const user = joinByTelephone('kvt', telephone)
    setPassword(user.id, verifier)
    return signIn(user, visit)
  })

  route.open.post('/kvt/authLogin', (visit): Extended<SignInReply> => {
    const account = provenPartner('kvt', visit.fields.text('telephone').trim(), visit.fields.text('password'), visit)
    return signIn(joinFromPartner(account), visit)
  })

  route.get('/kvt/kvtUser', ({ actor }): KvtUser => {
    const account = boundPartner('kvt', actor.id)
    return { kvtUsername: account?.username ?? '', name: account?.name ?? '', telephone: account?.telephone ?? '' }
  })

  route.get('/kvt/getUserVipByUid', ({ actor }): QvVip => ({ flag: memberDays(boundPartner('kvt', actor.id)) > 0 }))

  /** The record stands one level deeper, as the sister platform answers it. */
  route.post('/kvt/getVipUserInfo', ({ actor }): { data: KvtVipUser } => {
    const account = boundPartner('kvt', actor.id)
    return { data: { autoDays: memberDays(account), convertNum: account?.convertNum ?? 0 } }
  })

  route.post('/kvt/generateKvt', ({ actor }): KvtToken => {
    if (!boundPartner('kvt', actor.id))
      throw new Refusal('您还未绑定Quorvel帐号')
    return { tokenHead: 'Bearer ', token: randomBytes(24).toString('base64url') }
  })

  route.post('/kvt/bind', (call): void =>
    bindPartner(provenPartner('kvt', call.fields.text('kvtUsername').trim(), call.fields.text('password'), call), call.actor.id))

  route.post('/kvt/telephoneBind', (call) => {
    const { actor, fields } = call
    const telephone = fields.text('area_code', '') + fields.text('telephone')
    takeCode('boundKvtCode', telephone, fields.text('code'), call)
    bindPartner(accountOfTelephone(telephone), actor.id)
  })
  route.get('/kvt/taskProgress', ({ actor, fields }): TaskProgress => ({ ...progressOf(actor.id, fields.line('deviceId', '')), q: questionFor(actor)[0], desc: '' }))
  route.post('/kvt/aliVerifyCaptcha', ({ fields }): void => takeCaptcha(fields.text('captchaVerifyParam', '')))
  route.get('/userSign/userSignInfo', ({ actor }): SignInfo => signInfoOf(actor.id))
  route.get('/kvt/verifyAnswer', ({ actor, fields }) => {
    if (fields.text('answer').trim() !== questionFor(actor)[1])
      throw new Refusal('答案错误，请重新输入')
  })
}
