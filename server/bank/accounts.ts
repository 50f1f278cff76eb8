import type { PartnerAccount } from '../world/partners'
import type { User } from '../world/people'
import { randomBytes } from 'node:crypto'
import { partners } from '../world/partners'
import { payVerifierOf, SEEDED_PAY_PASSWORD } from './payPassword'

const FIRST_NUMBER = 100_000

export const quorvelName = (uid: number): string => `KM${FIRST_NUMBER + uid}`

/** An account of the sister platform, or of the partner, for somebody who has none: bound from the start */
export function openAccount({ id, name, telephone }: Readonly<User>, points = 0, platform: PartnerAccount['platform'] = 'kvt'): void {
  partners.add({
    platform,
    username: quorvelName(id),
    name,
    telephone,
    uid: id,
    // Nobody signs in with it: it has no password yet.
    verifier: { salt: '', pepper: '', hash: randomBytes(32).toString('hex') },
    payPassword: payVerifierOf(SEEDED_PAY_PASSWORD),
    memberUntil: 0,
    convertNum: points,
  })
}
