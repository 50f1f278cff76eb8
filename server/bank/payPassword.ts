import { Buffer } from 'node:buffer'
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'
import { Refusal } from '../refusal'
import { checkAttempt, ensureNotLocked } from '../signIn/attempts'
import { decrypt } from '../signIn/decrypt'
import { linkedPartnerOf } from '../world/partners'

export const SEEDED_PAY_PASSWORD = '123456'

export interface PayVerifier { salt: string, hash: string }

/** A cheap hash: six digits can be tried out quickly however slow it is. The limit of wrong attempts protects them. */
const COST = { N: 1024 }
const hashOf = (password: string, salt: string) => scryptSync(password, salt, 32, COST).toString('hex')

export function createPayPasswordVerifier(password: string): PayVerifier {
  const salt = randomBytes(16).toString('hex')
  return { salt, hash: hashOf(password, salt) }
}

/** The user's account on the sister platform, which has the points. Throws when none is linked. */
export function pointsAccountOf(uid: number) {
  const account = linkedPartnerOf('kvt', uid)
  if (!account)
    throw new Refusal('您还未绑定Quorvel帐号')
  return account
}

/** Checks the encrypted payment password; throws when it's wrong. Five wrong attempts lock it for 15 minutes. */
export function checkPayPassword(uid: number, encrypted: string): void {
  const { id, payPassword } = pointsAccountOf(uid)
  if (!payPassword)
    throw new Refusal('请先在Quorvel设置二级密码')
  ensureNotLocked(`pay ${id}`)
  const given = hashOf(decrypt(encrypted), payPassword.salt)
  checkAttempt(`pay ${id}`, timingSafeEqual(Buffer.from(given), Buffer.from(payPassword.hash)), '二级密码错误')
}
