import type { Infer } from '@/common/schema'
import { longText, number, record, text } from '@/common/schema'
/**
 * A picture with a gap, and the piece to be dragged right until it fits. The vertical position `top` is known. All
 * lengths have the same unit.
 */
export const captchaPuzzle = record({
  id: text,
  /** Both pictures as data URLs */
  picture: longText,
  piece: longText,
  width: number,
  height: number,
  /** Side length of the square piece */
  size: number,
  top: number,
})
export type CaptchaPuzzle = Infer<typeof captchaPuzzle>

export const captchaPassed = record({
  captchaVerifyParam: text,
})
export type CaptchaPassed = Infer<typeof captchaPassed>
