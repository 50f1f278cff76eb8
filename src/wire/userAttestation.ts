/** Who somebody is by law */
export interface Identity {
  name?: string
  cardNo?: string
}

export interface PartnerIdentity extends Identity {
  /** The sister platform has checked it: the user may take it over. */
  isVerify?: boolean
}

export const OF_PARTNER = 1
export const TYPED = 2
