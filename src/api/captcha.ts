import type { CaptchaPuzzle } from '@/wire/captcha'
import { captchaPassed, captchaPuzzle } from '@/wire/captcha'
import { ajax } from './client'

export async function getCaptcha(): Promise<CaptchaPuzzle> {
  return (await ajax({ reads: captchaPuzzle, url: '/captcha', quiet: true })).data
}

/**
 * Checks the solution of a captcha puzzle; `left` is where the piece was dropped. Returns the `captchaVerifyParam` that
 * permits one request for a verification code; rejects if the solution is wrong. Each puzzle allows a single attempt.
 */
export async function submitCaptchaForToken(id: string, left: number): Promise<string> {
  const { data } = await ajax({ reads: captchaPassed, url: '/captcha/verify', method: 'POST', isJson: true, data: { id, left } })
  return data.captchaVerifyParam
}
