import { filesUploadedBy, removeFile } from '../files/store'
import { storeReviews, storeReviewsOf, stores, storesOf } from '../world/stores'
import { PUBLIC_FOLDER, UPLOAD_FOLDER } from './pictures'

/** Deletes the merchants of a cancelled account, with their reviews, pictures and documents. */
export function removeMerchantsOf(uid: number): void {
  for (const { id } of storesOf(uid)) {
    storeReviewsOf(id).forEach(review => storeReviews.remove(review.id))
    stores.remove(id)
  }
  filesUploadedBy(uid).filter(({ bucket }) => bucket === UPLOAD_FOLDER || bucket === PUBLIC_FOLDER).forEach(removeFile)
}
