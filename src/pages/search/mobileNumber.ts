/** The eleven digits of a typed mobile number, which may have its 86 or 0 before them; nothing for any other text */
export function mobileNumber(typed: string): string | undefined {
  return /^\+?(?:86)?0?(1\d{10})$/.exec(typed.replace(/\s/g, ''))?.[1]
}
