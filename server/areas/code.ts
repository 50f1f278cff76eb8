import type { RequestContext, Routes } from '../kernel'
import type { CodePurpose } from '../signIn/codes'
import type { CaptchaPassed, CaptchaPuzzle } from '@/wire/captcha'
import { Refusal } from '../refusal'
import { ensureTelephoneIsFree, ensureValidTelephone, telephoneOf } from '../signIn/accounts'
import { consumeCaptcha, createCaptcha, solveCaptcha } from '../signIn/captcha'
import { sendCode } from '../signIn/codes'
import { partnersByTelephone } from '../world/partners'
import { usersByTelephone } from '../world/people'

/** The checks before sending each kind of code */
const checks: Partial<Record<CodePurpose, (telephone: string) => void>> = {
  register: ensureTelephoneIsFree,
  forgot: ensureRegistered,
  login: ensureRegistered,
  kvtCode: ensureValidTelephone,
  boundKvtCode: ensurePartnerAccount,
  qvplCode: ensureValidTelephone,
}

function ensureRegistered(telephone: string): void {
  if (!usersByTelephone(telephone).length)
    throw new Refusal('该手机号未注册')
}

function ensurePartnerAccount(telephone: string): void {
  if (!partnersByTelephone(`kvt ${telephone}`).length)
    throw new Refusal('该手机号未注册Quorvel账号')
}

export function verificationCodeRoutes(route: Routes) {
  const send = (purpose: CodePurpose, numberOf = (typed: string) => typed) => (context: RequestContext): void => {
    const { fields } = context
    const telephone = numberOf(fields.text('telephone').trim())
    consumeCaptcha(fields.text('captchaVerifyParam', ''))
    checks[purpose]?.(telephone)
    sendCode(purpose, telephone, context)
  }
  route.open.get('/code/register/:telephone', send('register'))
  route.open.get('/code/forgot/:telephone', send('forgot'))
  route.open.get('/code/login/:telephone', send('login', telephoneOf))
  route.open.get('/code/kvtCode/:telephone', send('kvtCode'))
  route.open.get('/code/qvplCode/:telephone', send('qvplCode'))
  route.get('/code/boundKvtCode', send('boundKvtCode'))

  route.open.get('/captcha', ({ request }): Promise<CaptchaPuzzle> => createCaptcha(request.ip))
  route.open.post('/captcha/verify', ({ fields }): CaptchaPassed => ({ captchaVerifyParam: solveCaptcha(fields.text('id'), fields.number('left')) }))
}
