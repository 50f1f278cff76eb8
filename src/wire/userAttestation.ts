import type { Infer } from '@/common/schema'
import { flag, optional, record, text } from '@/common/schema'
/** A user's legal name and identity-card number */
export const identity = record({
  name: optional(text),
  cardNo: optional(text),
})
export type Identity = Infer<typeof identity>

export const partnerIdentity = record({
  ...identity.entries,
  /** Whether the sister platform has verified this identity, so that the user needn't enter it again */
  isVerify: optional(flag),
})
export type PartnerIdentity = Infer<typeof partnerIdentity>

export const FROM_PARTNER = 1
export const ENTERED_BY_USER = 2
