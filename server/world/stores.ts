import type { Stored } from './collection'
import type { JoiningForm, StoreApplication } from '@/wire/merchants'
import { STORE_STATE } from '@/wire/merchants'
import { collection } from './collection'

/** An offline merchant, or the application to become one. Its pictures are named "bucket/name". */
export interface Store extends Stored, JoiningForm, Pick<StoreApplication, 'state' | 'auditIdea'> {
  /** Whose it is; 0 of the first world's that are nobody's */
  uid: number
  createTime: number
}

/** What is shown with a review: pictures, and videos with their covers, named like those of a store */
export type StoredMedia = { image: string } | { video: string, videoImage: string }

export interface StoreReview extends Stored {
  storeId: number
  uid: number
  content: string
  /** 1 to 5 */
  score: number
  media: StoredMedia[]
  anonymous: boolean
  createTime: number
}

export const STORE_TYPES = ['美食', '咖啡茶饮', '超市便利', '图书文具', '医药健康', '酒店住宿', '运动健身'] as const

export const stores = collection<Store>('stores')
export const storesOf = stores.index(store => store.uid)
export const joinedStores = () => stores.all().filter(({ state }) => state === STORE_STATE.joined)

export const storeReviews = collection<StoreReview>('storeReviews')
export const reviewsOf = storeReviews.index(review => review.storeId)

/** The average with one decimal; empty without a review */
export function scoreOf(storeId: number): string {
  const reviews = reviewsOf(storeId)
  return reviews.length ? (reviews.reduce((sum, { score }) => sum + score, 0) / reviews.length).toFixed(1) : ''
}
