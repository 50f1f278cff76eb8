/** Returns the eleven digits of a mobile number, without a prefix of 86 or 0. Undefined for any other text. */
export function parseMobileNumber(typed: string): string | undefined {
  return /^\+?(?:86)?0?(1\d{10})$/.exec(typed.replace(/\s/g, ''))?.[1]
}
