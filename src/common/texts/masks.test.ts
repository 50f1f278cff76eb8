/*
 * Checks the masking of numbers, addresses, names and sensitive words, and which texts count as a
 * URL.
 */
import { expect, it } from 'vitest'
import { isURL } from './links'
import { EncryptCert, EncryptName, get_email_js, get_mobile_js, replace } from './masks'

it.each([
  ['13800138000', '138****8000'],
  ['+8613800138000', '+86138****8000'],
  ['', ''],
])('masks the middle of the number %s', (phone, masked) => {
  expect(get_mobile_js(phone)).toBe(masked)
})

it.each([
  ['xiaolin@example.com', 'xia****@example.com'],
  ['13800138000', '138****8000'],
  ['lin@', 'lin****lin@'],
])('masks the name in the address %s', (address, masked) => {
  expect(get_email_js(address)).toBe(masked)
})

it('masks each sensitive word, also adjacent ones', () => {
  // The mask is repeated for each character of a word, so 六合彩 twice gives six asterisks.
  expect(replace('买六合彩六合彩吗', '*')).toBe('买******吗')
})

it.each([
  ['https://example.com/a/b', true],
  ['HTTP://example.com', true],
  ['https://example.com/a?b=1', true],
  ['https://example.com/?', false],
  ['https://a..b', false],
  ['https://ab', false],
  ['看 https://example.com', false],
  ['ftp://example.com', false],
])('recognises whether %s is a URL', (text, address) => {
  expect(isURL(text)).toBe(address)
})

it('checks long texts that look like a URL quickly', () => {
  // The final "?" makes both texts fail only at their end, where a pattern that backtracks a lot
  // would take longest.
  const start = performance.now()
  expect(isURL(`https://${'a/'.repeat(50_000)}?`)).toBe(false)
  expect(isURL(`https://${'a'.repeat(100_000)}?`)).toBe(false)
  expect(performance.now() - start).toBeLessThan(500)
})

it.each([
  ['李雷', '李*'],
  ['韩梅梅', '韩*梅'],
  ['司马相如', '司**如'],
  ['李', '李'],
  ['', ''],
])('masks the name %s', (name, masked) => {
  expect(EncryptName(name)).toBe(masked)
})

// Eight digits get six asterisks; any other length gets the same fixed mask, so 15 digits look
// like 18. A letter in the middle, or only two characters, leaves the text unchanged.
it.each([
  ['11010119900307123X', '1***** ******** ***X'],
  ['110101900307123', '1***** ******** ***3'],
  ['12345678', '1******8'],
  ['1A345678', '1A345678'],
  ['12', '12'],
])('masks the identity number %s', (number, masked) => {
  expect(EncryptCert(number)).toBe(masked)
})
