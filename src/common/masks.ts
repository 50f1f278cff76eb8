import { sensitiveWords } from './words'

/** "138****8000"; a number written with "+" keeps its area code. */
export function get_mobile_js(phone = ''): string {
  return phone && `${phone.slice(0, phone.includes('+') ? 6 : 3)}****${phone.slice(-4)}`
}

export function get_email_js(address = ''): string {
  const [name, host] = address.split('@')
  return host ? `${name.slice(0, 3)}****@${host}` : get_mobile_js(address)
}

/** The text with every sensitive word hidden, one mask for each of its characters. */
export function replace(text: string, mask = '*'): string {
  return sensitiveWords().reduce((masked, word) => masked.replaceAll(word, mask.repeat(word.length)), text)
}
