import type { Stored } from './collection'
import type { Verifier } from './passwords'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { defineCollection } from './collection'

/** An account on the sister platform ("kvt") or at the partner ("qv"), which may be linked to a user. */
export interface LinkedAccount extends Stored {
  platform: 'kvt' | 'qv'
  /** "KM…" or "JX…" on the sister platform */
  username: string
  name: string
  telephone: string
  /** Number of the identity card that the platform has verified */
  cardNo?: string
  verifier: Verifier
  /** The linked user; 0: none */
  uid: number
  /** The linked user who has cancelled their account here. Refunds to that user still go to this partner account. */
  leftBy?: number
  /** End of the membership, also after it has passed */
  memberUntil: number
  /** The balance in points */
  convertNum: number
  /** Checks the six-digit password for spending points */
  payPassword?: { salt: string, hash: string }
}

/** Days of membership left; the current one counts. */
export const membershipDaysLeft = (account?: Readonly<LinkedAccount>): number =>
  Math.max(0, Math.ceil(((account?.memberUntil ?? 0) - now()) / DAY_MS))

export const partners = defineCollection<LinkedAccount>('partners')
export const partnersByTelephone = partners.index(({ platform, telephone }) => `${platform} ${telephone}`)
export const partnersByUsername = partners.index(({ platform, username }) => `${platform} ${username}`)
/** The salt for hashing this account's password */
export const saltOfPartner = (platform: LinkedAccount['platform'], username: string): string | undefined =>
  partnersByUsername(`${platform} ${username}`).at(0)?.verifier.salt
const bound = partners.index(({ platform, uid }) => `${platform} ${uid}`)
export const linkedPartnerOf = (platform: LinkedAccount['platform'], uid: number) => bound(`${platform} ${uid}`).at(0)
const left = partners.index(({ platform, leftBy }) => `${platform} ${leftBy}`)

/** Unlinks a user's partner accounts when the user's account is cancelled. */
export function unlinkPartners(uid: number): void {
  for (const platform of ['kvt', 'qv'] as const)
    bound(`${platform} ${uid}`).forEach(({ id }) => partners.change(id, { uid: 0, leftBy: uid }))
}

/** The account with a user's points, also after the user has cancelled their account here */
export const findPointsAccount = (uid: number) => linkedPartnerOf('kvt', uid) ?? left(`kvt ${uid}`).at(0)
