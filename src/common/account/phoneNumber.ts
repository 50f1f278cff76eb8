/** What may be dialled of a text: digits and a leading plus. Codes with "*" and "#" change a phone's settings: never. */
export function dialled(text: string): string {
  const number = text.replace(/[\s()（）-]/g, '')
  return /^\+?\d{3,20}$/.test(number) ? number : ''
}
