import { removeFile, sentFilesOf } from '../files/store'
import { reviewsOf, storeReviews, stores, storesOf } from '../world/stores'
import { SENT, SHOWN } from './pictures'

/** Removes the merchants of an account that ends, with their pictures and all papers that were sent for them. */
export function removeStoresOf(uid: number): void {
  for (const { id } of storesOf(uid)) {
    reviewsOf(id).forEach(review => storeReviews.remove(review.id))
    stores.remove(id)
  }
  sentFilesOf(uid).filter(({ bucket }) => bucket === SENT || bucket === SHOWN).forEach(removeFile)
}
