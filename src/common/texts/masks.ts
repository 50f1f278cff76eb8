import { sensitiveWords } from './wordLists'

/** Masks a telephone number, such as "138****8000"; keeps an area code with "+". */
export function get_mobile_js(phone = ''): string {
  return phone && `${phone.slice(0, phone.includes('+') ? 6 : 3)}****${phone.slice(-4)}`
}

export function get_email_js(address = ''): string {
  const [name, host] = address.split('@')
  return host ? `${name.slice(0, 3)}****@${host}` : get_mobile_js(address)
}

/** Masks a name except its first character and, if it has at least three, its last. */
export function EncryptName(name: string): string {
  const { length } = name
  return length < 2 ? name : name[0] + '*'.repeat(Math.max(1, length - 2)) + (length > 2 ? name.at(-1) : '')
}

/** Masks an identity number except its first and last character. Texts of another form stay unchanged. */
export function EncryptCert(number: string): string {
  if (!/^.\d+.$/.test(number))
    return number
  return number[0] + (number.length === 8 ? '******' : '***** ******** ***') + number.at(-1)
}

/** Replaces each character of the sensitive words in a text by the mask. */
export function replace(text: string, mask = '*'): string {
  return sensitiveWords().reduce((masked, word) => masked.replaceAll(word, mask.repeat(word.length)), text)
}
