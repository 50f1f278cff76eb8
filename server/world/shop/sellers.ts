import type { Stored } from '../collection'
import { collection } from '../collection'

export interface Application extends Stored {
  uid: number
  title: string
  description: string
  telephone: string
  province: string
  city: string
  district: string
  address: string
  photoFront: string
  photoBack: string
  /** See `APPLICATION` */
  status: number
  refuseReason: string
  createtime: number
}

export const applications = collection<Application>('sellerApplications')
export const applicationsOf = applications.index(({ uid }) => uid)

/** Who may sell in his broadcasts */
export const liveSellers = collection<Stored>('liveSellers')

/** What an anchor shows in his broadcasts, in his own order */
export interface Shown extends Stored {
  goodsIds: number[]
  /** The numbers of those goods, which they keep */
  rankings: number[]
  explaining: number
}

/** By the anchor's id */
export const liveShelves = collection<Shown>('liveShelves')
