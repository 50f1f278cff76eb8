import { expect, it } from 'vitest'
import { isURL } from './links'
import { EncryptCert, EncryptName, get_email_js, get_mobile_js, replace } from './masks'

it.each([
  ['13800138000', '138****8000'],
  ['+8613800138000', '+86138****8000'],
  ['', ''],
])('hides the middle of the number %s', (phone, masked) => {
  expect(get_mobile_js(phone)).toBe(masked)
})

it.each([
  ['xiaolin@example.com', 'xia****@example.com'],
  ['13800138000', '138****8000'],
  ['lin@', 'lin****lin@'],
])('hides the name of the address %s', (address, masked) => {
  expect(get_email_js(address)).toBe(masked)
})

it('hides each sensitive word, also two side by side', () => {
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
])('tells whether %s is an address', (text, address) => {
  expect(isURL(text)).toBe(address)
})

it('answers at once about a long text that only begins like an address', () => {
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
])('hides the name %s', (name, masked) => {
  expect(EncryptName(name)).toBe(masked)
})

it.each([
  ['11010119900307123X', '1***** ******** ***X'],
  ['110101900307123', '1***** ******** ***3'],
  ['12345678', '1******8'],
  ['1A345678', '1A345678'],
  ['12', '12'],
])('hides the identity number %s', (number, masked) => {
  expect(EncryptCert(number)).toBe(masked)
})
