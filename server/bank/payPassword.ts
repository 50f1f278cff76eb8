import { Buffer } from 'node:buffer'
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { Refusal } from '../refusal'
import { ensureNotLocked, ensureRightAndNotLocked } from '../signIn/attempts'
import { decrypt } from '../signIn/decrypt'
import { linkedPartnerOf } from '../world/partners'

export const SEEDED_PAY_PASSWORD = '123456'

export interface PayPasswordHash { salt: string, hash: string }

/** The hash is a fast one: a slow one couldn't protect six digits either. The limit of wrong attempts does. */
const HASH_COST = { N: 1024 }
const hashOf = (password: string, salt: string) => scryptSync(password, salt, 32, HASH_COST).toString('hex')

export function hashPayPassword(password: string): PayPasswordHash {
  const salt = randomBytes(16).toString('hex')
  return { salt, hash: hashOf(password, salt) }
}

/** Returns the user's account on the sister platform, which holds the points. Throws when none is linked. */
export function getPointsAccountOrThrow(uid: number) {
  const account = linkedPartnerOf('kvt', uid)
  if (!account)
    throw new Refusal('您还未绑定Quorvel帐号')
  return account
}

/** Throws when a user's encrypted payment password is wrong. Five wrong attempts lock it for 15 minutes. */
export function ensureCorrectPayPassword(uid: number, encrypted: string): void {
  const { id, payPassword } = getPointsAccountOrThrow(uid)
  if (!payPassword)
    throw new Refusal('请先在Quorvel设置二级密码')
  ensureNotLocked(`pay ${id}`)
  const givenHash = hashOf(decrypt(encrypted), payPassword.salt)
  ensureRightAndNotLocked(`pay ${id}`, timingSafeEqual(Buffer.from(givenHash), Buffer.from(payPassword.hash)), '二级密码错误')
}
