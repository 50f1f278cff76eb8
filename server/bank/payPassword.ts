import { Buffer } from 'node:buffer'
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { Refusal } from '../refusal'
import { ensureNotLocked, judge } from '../signIn/attempts'
import { unseal } from '../signIn/sealed'
import { boundPartner } from '../world/partners'

export const SEEDED_PAY_PASSWORD = '123456'

export interface PayVerifier { salt: string, hash: string }

/** Six digits are soon tried out by whoever has the hash, however slow it is: what protects them are the few tries. */
const COST = { N: 1024 }
const hashOf = (password: string, salt: string) => scryptSync(password, salt, 32, COST).toString('hex')

export function payVerifierOf(password: string): PayVerifier {
  const salt = randomBytes(16).toString('hex')
  return { salt, hash: hashOf(password, salt) }
}

/** The account whose points somebody spends or gets */
export function accountOf(uid: number) {
  const account = boundPartner('kvt', uid)
  if (!account)
    throw new Refusal('您还未绑定Quorvel帐号')
  return account
}

/** Checks the password as the app encrypted it. Five wrong ones lock it for a quarter of an hour. */
export function provePayPassword(uid: number, sealed: string): void {
  const { id, payPassword } = accountOf(uid)
  if (!payPassword)
    throw new Refusal('请先在Quorvel设置二级密码')
  ensureNotLocked(`pay ${id}`)
  const given = hashOf(unseal(sealed), payPassword.salt)
  judge(`pay ${id}`, timingSafeEqual(Buffer.from(given), Buffer.from(payPassword.hash)), '二级密码错误')
}
