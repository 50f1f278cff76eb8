const ITERATIONS = 300_000
const KEY_BITS = 256

const encoder = new TextEncoder()

/**
 * Hashes a password, so that the original, which the user may use elsewhere, never leaves the device. The salt of the
 * account comes from `GET /user/salt`. Slow on purpose, to make guessing expensive.
 */
export async function hashWithSalt(password: string, salt: string): Promise<string> {
  const keyMaterial = await crypto.subtle.importKey('raw', encoder.encode(password.normalize('NFKC')), 'PBKDF2', false, ['deriveBits'])
  const key = await crypto.subtle.deriveBits({ name: 'PBKDF2', hash: 'SHA-256', salt: encoder.encode(salt), iterations: ITERATIONS }, keyMaterial, KEY_BITS)
  return Array.from(new Uint8Array(key), byte => byte.toString(16).padStart(2, '0')).join('')
}
