const ROUNDS = 300_000
const KEY_BITS = 256

const encoder = new TextEncoder()

/**
 * What is sent in place of a typed password, so that the text itself, which its owner may use elsewhere too,
 * never leaves the device. The salt belongs to the account and comes from the server (`GET /user/salt`):
 * telephone and user name lead to the same one. Slow on purpose: each guess costs as much.
 */
export async function transformPassword(password: string, salt: string): Promise<string> {
  const typed = await crypto.subtle.importKey('raw', encoder.encode(password.normalize('NFKC')), 'PBKDF2', false, ['deriveBits'])
  const key = await crypto.subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-256', salt: encoder.encode(salt), iterations: ROUNDS }, typed, KEY_BITS)
  return Array.from(new Uint8Array(key), byte => byte.toString(16).padStart(2, '0')).join('')
}
