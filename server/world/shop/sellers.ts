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

/** What an anchor shows in his broadcasts, under his id: the goods in his order, each with the number that it keeps */
export interface Shelf extends Stored {
  goods: { id: number, ranking: number }[]
  explaining?: number
  /** What stood there before, the newest first */
  earlier: number[]
}

export const shelves = collection<Shelf>('liveShelves')
