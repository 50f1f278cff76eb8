import type { PasswordVerifier } from '../world/passwords'
import { Buffer } from 'node:buffer'
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { hashWithSalt } from '@/common/account/hashPassword'
import { Refusal } from '../refusal'
import { signText } from '../world/secret'

export const WRONG_PASSWORD = '账号或密码错误'
const PASSWORD_HASH = /^[0-9a-f]{64}$/

const hashOf = (passwordHash: string, pepper: string) => createHash('sha256').update(pepper + passwordHash).digest('hex')

/**
 * Derives the salt for hashing a password from the account's name. Unknown accounts get a stable salt, too, so that
 * nobody can find out which accounts exist.
 */
export const derivePasswordSalt = (account: string) => signText(`salt ${account}`).slice(0, 22)

/** Creates what the server stores of a password, from the hash that the app sends in its place. */
export function createVerifierFromSentHash(passwordHash: string, salt: string): PasswordVerifier {
  if (!PASSWORD_HASH.test(passwordHash))
    throw new Refusal('密码格式有误', 400)
  const pepper = randomBytes(16).toString('hex')
  return { salt, pepper, hash: hashOf(passwordHash, pepper) }
}

export async function createVerifierFromPassword(password: string, account: string): Promise<PasswordVerifier> {
  const salt = derivePasswordSalt(account)
  return createVerifierFromSentHash(await hashWithSalt(password, salt), salt)
}

export function isRightPasswordHash(passwordHash: string, verifier: PasswordVerifier | undefined): boolean {
  return !!verifier && timingSafeEqual(Buffer.from(hashOf(passwordHash, verifier.pepper)), Buffer.from(verifier.hash))
}
