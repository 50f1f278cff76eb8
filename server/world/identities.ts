import type { Stored } from './collection'
import { defineCollection } from './collection'

/** A user's verified identity; its id is the user's id. */
export interface VerifiedIdentity extends Stored {
  name: string
  cardNo: string
}

export const identities = defineCollection<VerifiedIdentity>('identities')
