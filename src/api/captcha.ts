import type { CaptchaPassed, CaptchaPuzzle } from '@/wire/captcha'
import { ajax } from './client'

export async function getCaptcha(): Promise<CaptchaPuzzle> {
  return (await ajax<CaptchaPuzzle>({ url: '/captcha', quiet: true })).data
}

/**
 * `left` is where the piece was let go. Answers the `captchaVerifyParam` that one code request takes.
 * A puzzle has one try: after a refusal ask for a new one.
 */
export async function verifyCaptcha(id: string, left: number): Promise<string> {
  const { data } = await ajax<CaptchaPassed>({ url: '/captcha/verify', method: 'POST', isJson: true, data: { id, left } })
  return data.captchaVerifyParam
}
