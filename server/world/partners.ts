import type { Stored } from './collection'
import type { Verifier } from './logins'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { collection } from './collection'

/** An account of the sister platform ("kvt") or of the partner ("qv"), which may belong to a user here. */
export interface PartnerAccount extends Stored {
  platform: 'kvt' | 'qv'
  /** "KM…" or "JX…" on the sister platform */
  username: string
  name: string
  telephone: string
  /** Of the identity card that the platform has checked */
  cardNo?: string
  verifier: Verifier
  /** The user here that it is bound to; 0: none */
  uid: number
  /** The user here who had it when he ended his own account: what he is owed still comes to it. */
  leftBy?: number
  /** When the membership ends, or ended */
  memberUntil: number
  /** The balance of points */
  convertNum: number
  /** Proves the six digits under which points are spent */
  payPassword?: { salt: string, hash: string }
}

/** Days of membership left; one that has begun counts. */
export const memberDays = (account?: Readonly<PartnerAccount>): number =>
  Math.max(0, Math.ceil(((account?.memberUntil ?? 0) - now()) / DAY_MS))

export const partners = collection<PartnerAccount>('partners')
export const partnersByTelephone = partners.index(({ platform, telephone }) => `${platform} ${telephone}`)
export const partnersByUsername = partners.index(({ platform, username }) => `${platform} ${username}`)
/** What a password of this account is transformed with */
export const saltOfPartner = (platform: PartnerAccount['platform'], username: string): string | undefined =>
  partnersByUsername(`${platform} ${username}`).at(0)?.verifier.salt
const bound = partners.index(({ platform, uid }) => `${platform} ${uid}`)
export const boundPartner = (platform: PartnerAccount['platform'], uid: number) => bound(`${platform} ${uid}`).at(0)
const left = partners.index(({ platform, leftBy }) => `${platform} ${leftBy}`)

/** The account ends here: those elsewhere are free again. */
export function leavePartners(uid: number): void {
  for (const platform of ['kvt', 'qv'] as const)
    bound(`${platform} ${uid}`).forEach(({ id }) => partners.change(id, { uid: 0, leftBy: uid }))
}

/** The account that somebody has paid points from, also when he is no user here any more */
export const payerOf = (uid: number) => boundPartner('kvt', uid) ?? left(`kvt ${uid}`).at(0)
