/**
 * Returns the telephone number in a text, or '' if it isn't one. Codes with "*" and "#" are rejected, because they can
 * change the phone's settings.
 */
export function toDialableNumber(text: string): string {
  const number = text.replace(/[\s()（）-]/g, '')
  return /^\+?\d{3,20}$/.test(number) ? number : ''
}
