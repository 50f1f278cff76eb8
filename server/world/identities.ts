import type { Stored } from './collection'
import { collection } from './collection'

/** Who a user has proven to be; one for each, under the user's own id */
export interface VerifiedIdentity extends Stored {
  name: string
  cardNo: string
}

export const identities = collection<VerifiedIdentity>('identities')
