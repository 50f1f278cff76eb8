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
