/*
 * Sends codes to telephones and provides the captcha that comes before them. A client fetches a
 * puzzle, exchanges its solution for a proof, and sends that proof along when it asks for a code.
 * One function creates all the code endpoints; the purpose given to it selects the check of the
 * telephone number from a table.
 */
import type { RequestContext, Routes } from '../kernel'
import type { CodePurpose } from '../signIn/codes'
import type { CaptchaPassed, CaptchaPuzzle } from '@/wire/captcha'
import { Refusal } from '../refusal'
import { ensureTelephoneCanRegister, ensureValidTelephone, replaceNameWithTelephone } from '../signIn/accounts'
import { createCaptcha, exchangeSolutionForProof, redeemCaptchaProof } from '../signIn/captcha'
import { sendCode } from '../signIn/codes'
import { partnersByTelephone } from '../world/partners'
import { usersByTelephone } from '../world/people'

/**
 * What is checked before a code is sent, by its purpose: that the telephone number is valid, still free, or has an
 * account.
 */
const checks: Partial<Record<CodePurpose, (telephone: string) => void>> = {
  register: ensureTelephoneCanRegister,
  forgot: ensureRegistered,
  login: ensureRegistered,
  kvtCode: ensureValidTelephone,
  boundKvtCode: ensurePartnerAccount,
  qvplCode: ensureValidTelephone,
}

/**
 * Being a function declaration, this is hoisted, so the table above can refer to it while the
 * module loads; a `const` would fail there.
 */
function ensureRegistered(telephone: string): void {
  if (!usersByTelephone(telephone).length)
    throw new Refusal('该手机号未注册')
}

/**
 * Linked accounts are found by platform and number in one key, so the prefix and the space have to
 * be exactly as here: 123 is looked up as `kvt 123`.
 */
function ensurePartnerAccount(telephone: string): void {
  if (!partnersByTelephone(`kvt ${telephone}`).length)
    throw new Refusal('该手机号未注册Quorvel账号')
}

export function smsCodeAndCaptchaRoutes(route: Routes) {
  // `numberOf` turns what the user typed into a telephone number. By default it changes nothing.
  const createCodeEndpoint = (purpose: CodePurpose, numberOf = (typed: string) => typed) => (context: RequestContext): void => {
    const { fields } = context
    const telephone = numberOf(fields.text('telephone').trim())
    // Comes before the check below, whose refusal reveals whether a number has an account.
    redeemCaptchaProof(fields.text('captchaVerifyParam', ''))
    // The table is partial: for a purpose without an entry, `?.` skips the check and the code is
    // sent.
    checks[purpose]?.(telephone)
    sendCode(purpose, telephone, context)
  }
  route.open.get('/code/register/:telephone', createCodeEndpoint('register'))
  route.open.get('/code/forgot/:telephone', createCodeEndpoint('forgot'))
  // Only here may something other than a number be typed, which is replaced before the check and
  // the sending.
  route.open.get('/code/login/:telephone', createCodeEndpoint('login', replaceNameWithTelephone))
  route.open.get('/code/kvtCode/:telephone', createCodeEndpoint('kvtCode'))
  route.open.get('/code/qvplCode/:telephone', createCodeEndpoint('qvplCode'))
  // The path has no telephone number, so the client has to send it as another field of the
  // request.
  route.get('/code/boundKvtCode', createCodeEndpoint('boundKvtCode'))

  route.open.get('/captcha', ({ request }): Promise<CaptchaPuzzle> => createCaptcha(request.ip))
  route.open.post('/captcha/verify', ({ fields }): CaptchaPassed => ({ captchaVerifyParam: exchangeSolutionForProof(fields.text('id'), fields.number('left')) }))
}
