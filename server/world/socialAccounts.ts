import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import { defineCollection } from './collection'

/** One of the app's accounts on other platforms, for "follow us" */
export interface StoredSocialAccount extends Stored {
  name: string
  sign: SignName
  /** The URL in the account's QR code */
  address: string
}

export const socialAccounts = defineCollection<StoredSocialAccount>('followedPlaces')
