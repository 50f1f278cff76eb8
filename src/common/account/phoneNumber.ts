/**
 * Removes spaces, brackets and hyphens from a telephone number. Returns '' if the text isn't a number: codes with "*"
 * and "#" could change the phone's settings.
 */
export function toDialableNumber(text: string): string {
  const number = text.replace(/[\s()（）-]/g, '')
  return /^\+?\d{3,20}$/.test(number) ? number : ''
}
