import type { Stored } from './collection'
import type { PasswordVerifier } from './passwords'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { defineCollection } from './collection'

/** An account on the sister platform ("kvt") or at the partner ("qv"), which may be linked to a user. */
export interface PartnerAccount extends Stored {
  platform: 'kvt' | 'qv'
  /** The username for signing in with this account, such as "KM100001" or "JX200001" */
  username: string
  name: string
  telephone: string
  /** Number of the identity card that the platform has verified */
  cardNo?: string
  verifier: PasswordVerifier
  /** Id of the linked user; 0: none */
  uid: number
  /**
   * Id of the user who was linked until cancelling the account in this app. Refunds of points still go to this partner
   * account.
   */
  leftBy?: number
  /** When the membership ends or has ended */
  memberUntil: number
  /** The balance in points */
  convertNum: number
  /** Hash of the six-digit password for spending points */
  payPassword?: { salt: string, hash: string }
}

/** Days of membership left; the current one counts. */
export const membershipDaysLeft = (account?: Readonly<PartnerAccount>): number =>
  Math.max(0, Math.ceil(((account?.memberUntil ?? 0) - now()) / DAY_MS))

export const partners = defineCollection<PartnerAccount>('partners')
export const partnersByTelephone = partners.index(({ platform, telephone }) => `${platform} ${telephone}`)
export const partnersByUsername = partners.index(({ platform, username }) => `${platform} ${username}`)
/** The salt with which the app hashes the password of a partner account */
export const partnerPasswordSaltOf = (platform: PartnerAccount['platform'], username: string): string | undefined =>
  partnersByUsername(`${platform} ${username}`).at(0)?.verifier.salt
const partnersByUser = partners.index(({ platform, uid }) => `${platform} ${uid}`)
export const linkedPartnerOf = (platform: PartnerAccount['platform'], uid: number) => partnersByUser(`${platform} ${uid}`).at(0)
const partnersByFormerUser = partners.index(({ platform, leftBy }) => `${platform} ${leftBy}`)

/** Unlinks a user's partner accounts when the user's account is cancelled. */
export function unlinkPartnerAccounts(uid: number): void {
  for (const platform of ['kvt', 'qv'] as const)
    partnersByUser(`${platform} ${uid}`).forEach(({ id }) => partners.change(id, { uid: 0, leftBy: uid }))
}

/**
 * The partner account that refunds of points go to: the linked one, or the last one if the user has cancelled the
 * account in this app
 */
export const findPointsRefundAccount = (uid: number) => linkedPartnerOf('kvt', uid) ?? partnersByFormerUser(`kvt ${uid}`).at(0)
