import type { Stored } from '../collection'
import { defineCollection } from '../collection'

export interface StoredSellerApplication extends Stored {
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
  /** One of `SELLER_APPLICATION_STATUS` */
  status: number
  refuseReason: string
  createtime: number
}

export const sellerApplications = defineCollection<StoredSellerApplication>('sellerApplications')
export const sellerApplicationsOf = sellerApplications.index(({ uid }) => uid)

/** Users who may sell goods in their broadcasts. The id is the user's id. */
export const liveSellers = defineCollection<Stored>('liveSellers')

/**
 * The goods that an anchor sells in broadcasts, in display order, each with its fixed number. The id is the anchor's
 * user id.
 */
export interface LiveShelf extends Stored {
  goods: { id: number, ranking: number }[]
  explaining?: number
  /** Ids of goods that the anchor has sold in broadcasts before, latest first */
  earlier: number[]
}

export const liveShelves = defineCollection<LiveShelf>('liveShelves')
