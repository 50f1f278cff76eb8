import type { CaptchaPuzzle } from '@/wire/captcha'
import { captchaPassed, captchaPuzzle } from '@/wire/captcha'
import { ajax } from './client'

export async function getCaptcha(): Promise<CaptchaPuzzle> {
  return (await ajax({ reads: captchaPuzzle, url: '/captcha', quiet: true })).data
}

/**
 * Checks the puzzle; `left` is where the piece was dropped. Returns the `captchaVerifyParam` for one code request. Each
 * puzzle allows a single attempt.
 */
export async function verifyCaptcha(id: string, left: number): Promise<string> {
  const { data } = await ajax({ reads: captchaPassed, url: '/captcha/verify', method: 'POST', isJson: true, data: { id, left } })
  return data.captchaVerifyParam
}
