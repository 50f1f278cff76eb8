import type { Routes, Visit } from '../kernel'
import type { CodePurpose } from '../signIn/codes'
import type { CaptchaPassed, CaptchaPuzzle } from '@/wire/captcha'
import { Refusal } from '../refusal'
import { ensureTelephone, mustBeFree, telephoneOf } from '../signIn/accounts'
import { makeCaptcha, solveCaptcha, takeCaptcha } from '../signIn/captcha'
import { sendCode } from '../signIn/codes'
import { partnersByTelephone } from '../world/partners'
import { usersByTelephone } from '../world/people'

/** Who may get a code of each kind */
const checks: Partial<Record<CodePurpose, (telephone: string) => void>> = {
  register: mustBeFree,
  forgot: mustBeHere,
  login: mustBeHere,
  kvtCode: ensureTelephone,
  boundKvtCode: mustBePartner,
  qvplCode: ensureTelephone,
}

function mustBeHere(telephone: string): void {
  if (!usersByTelephone(telephone).length)
    throw new Refusal('该手机号未注册')
}

function mustBePartner(telephone: string): void {
  if (!partnersByTelephone(`kvt ${telephone}`).length)
    throw new Refusal('该手机号未注册Quorvel账号')
}

export function code(route: Routes) {
  const send = (purpose: CodePurpose, numberOf = (typed: string) => typed) => (visit: Visit): void => {
    const { fields } = visit
    const telephone = numberOf(fields.text('telephone').trim())
    takeCaptcha(fields.text('captchaVerifyParam', ''))
    checks[purpose]?.(telephone)
    sendCode(purpose, telephone, visit)
  }
  route.open.get('/code/register/:telephone', send('register'))
  route.open.get('/code/forgot/:telephone', send('forgot'))
  route.open.get('/code/login/:telephone', send('login', telephoneOf))
  route.open.get('/code/kvtCode/:telephone', send('kvtCode'))
  route.open.get('/code/qvplCode/:telephone', send('qvplCode'))
  route.get('/code/boundKvtCode', send('boundKvtCode'))

  route.open.get('/captcha', ({ request }): Promise<CaptchaPuzzle> => makeCaptcha(request.ip))
  route.open.post('/captcha/verify', ({ fields }): CaptchaPassed => ({ captchaVerifyParam: solveCaptcha(fields.text('id'), fields.number('left')) }))
}
