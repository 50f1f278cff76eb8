import { ajax } from './client'

/**
 * A picture with a gap, and the piece that fills it. The user pushes the piece to the right until it fits;
 * `top` is given, how far it goes isn't. All lengths count in the same unit.
 */
export interface CaptchaPuzzle {
  id: string
  /** Addresses of the two pictures, ready for `<img src>` */
  picture: string
  piece: string
  width: number
  height: number
  /** Side of the square piece */
  size: number
  top: number
}

export interface CaptchaPassed {
  captchaVerifyParam: string
}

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
