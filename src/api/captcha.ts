import type { CaptchaPuzzle } from '@/wire/captcha'
import { captchaPassed, captchaPuzzle } from '@/wire/captcha'
import { ajax } from './client'

export async function getCaptcha(): Promise<CaptchaPuzzle> {
  return (await ajax({ reads: captchaPuzzle, url: '/captcha', quiet: true })).data
}

/**
 * `left` is where the piece was let go. Answers the `captchaVerifyParam` that one code request takes.
 * A puzzle has one try: after a refusal ask for a new one.
 */
export async function verifyCaptcha(id: string, left: number): Promise<string> {
  const { data } = await ajax({ reads: captchaPassed, url: '/captcha/verify', method: 'POST', isJson: true, data: { id, left } })
  return data.captchaVerifyParam
}
