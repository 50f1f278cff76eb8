import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import { collection } from './collection'

/** A channel elsewhere on which the app's makers tell their news */
export interface FollowedPlace extends Stored {
  name: string
  sign: SignName
  /** What its code leads to */
  address: string
}

export const followedPlaces = collection<FollowedPlace>('followedPlaces')
