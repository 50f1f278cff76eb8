import type { Infer } from '@/common/schema'
import { longText, number, record, text } from '@/common/schema'
/**
 * A captcha: a picture with a gap, and the missing piece, which the user drags to the right until it fits. `top` is the
 * vertical position of both. All lengths have the same unit.
 */
export const captchaPuzzle = record({
  id: text,
  /** The picture with the gap and the missing piece, both as data URLs */
  picture: longText,
  piece: longText,
  width: number,
  height: number,
  /** Side length of the square piece that the user drags into the gap */
  size: number,
  top: number,
})
export type CaptchaPuzzle = Infer<typeof captchaPuzzle>

export const captchaPassed = record({
  captchaVerifyParam: text,
})
export type CaptchaPassed = Infer<typeof captchaPassed>
