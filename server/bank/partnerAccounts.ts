import type { PartnerAccount } from '../world/partners'
import type { User } from '../world/people'
import { randomBytes } from 'node:crypto'
import { partners } from '../world/partners'
import { hashPayPassword, SEEDED_PAY_PASSWORD } from './payPassword'

const FIRST_NUMBER = 100_000

/** Returns the username of a user's account on the sister platform: "KM100001" for the user with id 1. */
export const derivePartnerAccountUsername = (uid: number): string => `KM${FIRST_NUMBER + uid}`

/** Creates a user's account on the sister platform ("kvt") or at the partner ("qv"), and links it to the user. */
export function createLinkedPlatformAccount({ id, name, telephone }: Readonly<User>, points = 0, platform: PartnerAccount['platform'] = 'kvt'): void {
  partners.add({
    platform,
    username: derivePartnerAccountUsername(id),
    name,
    telephone,
    uid: id,
    // A random hash: nobody can sign in to this account with a password.
    verifier: { salt: '', pepper: '', hash: randomBytes(32).toString('hex') },
    payPassword: hashPayPassword(SEEDED_PAY_PASSWORD),
    memberUntil: 0,
    convertNum: points,
  })
}
