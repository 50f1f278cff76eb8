import type { Verifier } from '../world/passwords'
import { Buffer } from 'node:buffer'
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { hashWithSalt } from '@/common/account/hashPassword'
import { Refusal } from '../refusal'
import { signText } from '../world/secret'

export const WRONG_PASSWORD = '账号或密码错误'
const TRANSFORMED = /^[0-9a-f]{64}$/

const hashOf = (transformed: string, pepper: string) => createHash('sha256').update(pepper + transformed).digest('hex')

/** Returns an account's salt. An unknown account gets a stable one, too, so that nobody can find out which accounts exist. */
export const passwordSaltOf = (account: string) => signText(`salt ${account}`).slice(0, 22)

export function createVerifierFromHash(transformed: string, salt: string): Verifier {
  if (!TRANSFORMED.test(transformed))
    throw new Refusal('密码格式有误', 400)
  const pepper = randomBytes(16).toString('hex')
  return { salt, pepper, hash: hashOf(transformed, pepper) }
}

export async function createVerifierFromPassword(password: string, account: string): Promise<Verifier> {
  const salt = passwordSaltOf(account)
  return createVerifierFromHash(await hashWithSalt(password, salt), salt)
}

export function isRightPassword(transformed: string, verifier: Verifier | undefined): boolean {
  return !!verifier && timingSafeEqual(Buffer.from(hashOf(transformed, verifier.pepper)), Buffer.from(verifier.hash))
}
