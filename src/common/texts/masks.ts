import { sensitiveWords } from './words'

/** "138****8000"; a number written with "+" keeps its area code. */
export function get_mobile_js(phone = ''): string {
  return phone && `${phone.slice(0, phone.includes('+') ? 6 : 3)}****${phone.slice(-4)}`
}

export function get_email_js(address = ''): string {
  const [name, host] = address.split('@')
  return host ? `${name.slice(0, 3)}****@${host}` : get_mobile_js(address)
}

/** Leaves the first character of a name, and of a longer one also the last. */
export function EncryptName(name: string): string {
  const { length } = name
  return length < 2 ? name : name[0] + '*'.repeat(Math.max(1, length - 2)) + (length > 2 ? name.at(-1) : '')
}

/** Leaves the ends of an identity number, grouped as people read it out. What doesn't look like one stays as it is. */
export function EncryptCert(number: string): string {
  if (!/^.\d+.$/.test(number))
    return number
  return number[0] + (number.length === 8 ? '******' : '***** ******** ***') + number.at(-1)
}

/** The text with every sensitive word hidden, one mask for each of its characters. */
export function replace(text: string, mask = '*'): string {
  return sensitiveWords().reduce((masked, word) => masked.replaceAll(word, mask.repeat(word.length)), text)
}
