import type { Read } from '@/common/read'
import { flag, maybe, record, text } from '@/common/read'
/** Who somebody is by law */
export const identity = record({
  name: maybe(text),
  cardNo: maybe(text),
})
export type Identity = Read<typeof identity>

export const partnerIdentity = record({
  ...identity.entries,
  /** The sister platform has checked it: the user may take it over. */
  isVerify: maybe(flag),
})
export type PartnerIdentity = Read<typeof partnerIdentity>

export const OF_PARTNER = 1
export const TYPED = 2
