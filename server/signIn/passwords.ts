import type { Verifier } from '../world/logins'
import { Buffer } from 'node:buffer'
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { transformPassword } from '@/common/account/password'
import { Refusal } from '../refusal'
import { sign } from '../world/secret'

export const WRONG_PASSWORD = '账号或密码错误'
const TRANSFORMED = /^[0-9a-f]{64}$/

const hashOf = (transformed: string, pepper: string) => createHash('sha256').update(pepper + transformed).digest('hex')

/** An account that doesn't exist has a salt too, always the same, so nobody learns from it who is here. */
export const saltOf = (account: string) => sign(`salt ${account}`).slice(0, 22)

export function makeVerifier(transformed: string, salt: string): Verifier {
  if (!TRANSFORMED.test(transformed))
    throw new Refusal('密码格式有误', 400)
  const pepper = randomBytes(16).toString('hex')
  return { salt, pepper, hash: hashOf(transformed, pepper) }
}

export async function verifierOf(password: string, account: string): Promise<Verifier> {
  const salt = saltOf(account)
  return makeVerifier(await transformPassword(password, salt), salt)
}

export function matches(transformed: string, verifier: Verifier | undefined): boolean {
  return !!verifier && timingSafeEqual(Buffer.from(hashOf(transformed, verifier.pepper)), Buffer.from(verifier.hash))
}
