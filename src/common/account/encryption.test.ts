/*
 * Pins the exact Base64 result for one text and 16-character key.
 */
import { expect, it } from 'vitest'
import { get_encryption } from './encryption'

it('encrypts in the format that the server can decrypt', () => {
  expect(get_encryption('13800138000', '0123456789abcdef')).toBe('8fIrGTYAQzFR+tN2Wt0yDQ==')
})
