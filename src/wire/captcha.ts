import type { Read } from '@/common/read'
import { longText, number, record, text } from '@/common/read'
/**
 * A picture with a gap, and the piece that fills it. The user pushes the piece to the right until it fits;
 * `top` is given, how far it goes isn't. All lengths count in the same unit.
 */
export const captchaPuzzle = record({
  id: text,
  /** Both pictures themselves, ready for `<img src>` */
  picture: longText,
  piece: longText,
  width: number,
  height: number,
  /** Side of the square piece */
  size: number,
  top: number,
})
export type CaptchaPuzzle = Read<typeof captchaPuzzle>

export const captchaPassed = record({
  captchaVerifyParam: text,
})
export type CaptchaPassed = Read<typeof captchaPassed>
