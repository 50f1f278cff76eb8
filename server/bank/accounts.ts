import type { LinkedAccount } from '../world/partners'
import type { User } from '../world/people'
import { randomBytes } from 'node:crypto'
import { partners } from '../world/partners'
import { createPayPasswordVerifier, SEEDED_PAY_PASSWORD } from './payPassword'

const FIRST_NUMBER = 100_000

export const quorvelUsernameOf = (uid: number): string => `KM${FIRST_NUMBER + uid}`

/** Creates an account on the sister platform, or at the partner, for a user, and links it. */
export function createPartnerAccount({ id, name, telephone }: Readonly<User>, points = 0, platform: LinkedAccount['platform'] = 'kvt'): void {
  partners.add({
    platform,
    username: quorvelUsernameOf(id),
    name,
    telephone,
    uid: id,
    // A random hash: nobody can sign in until a password is set.
    verifier: { salt: '', pepper: '', hash: randomBytes(32).toString('hex') },
    payPassword: createPayPasswordVerifier(SEEDED_PAY_PASSWORD),
    memberUntil: 0,
    convertNum: points,
  })
}
