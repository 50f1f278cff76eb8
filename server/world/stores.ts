import type { Stored } from './collection'
import type { MerchantApplicationForm, StoreApplication } from '@/wire/merchants'
import { STORE_STATE } from '@/wire/merchants'
import { defineCollection } from './collection'

/** An offline merchant, or the application to become one. Pictures are stored as "bucket/name". */
export interface Store extends Stored, MerchantApplicationForm, Pick<StoreApplication, 'state' | 'auditIdea'> {
  /** Id of the user who runs this offline store; 0 for seeded stores */
  uid: number
  createTime: number
}

/** A picture or video of a review, stored as "bucket/name" */
export type StoredMedia = { image: string } | { video: string, videoImage: string }

export interface StoreReview extends Stored {
  storeId: number
  uid: number
  content: string
  /** Rating from 1 to 5 */
  score: number
  media: StoredMedia[]
  anonymous: boolean
  createTime: number
}

export const STORE_TYPES = ['美食', '咖啡茶饮', '超市便利', '图书文具', '医药健康', '酒店住宿', '运动健身'] as const

export const stores = defineCollection<Store>('stores')
export const storesOf = stores.index(store => store.uid)
export const approvedStores = () => stores.all().filter(({ state }) => state === STORE_STATE.joined)

export const storeReviews = defineCollection<StoreReview>('storeReviews')
export const storeReviewsOf = storeReviews.index(review => review.storeId)

/** Returns the average rating of a store with one decimal; empty without reviews. */
export function calculateStoreRating(storeId: number): string {
  const reviews = storeReviewsOf(storeId)
  return reviews.length ? (reviews.reduce((sum, { score }) => sum + score, 0) / reviews.length).toFixed(1) : ''
}
