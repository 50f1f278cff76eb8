import type { EarlierAttempt } from './writes/pendingWrites'
import type { Position } from '@/platform/position'
import type { MerchantApplicationForm, NewEvaluate, StoreSort } from '@/wire/merchants'
import { list } from '@/common/schema'
import { useUser } from '@/store/user'
import { banner, evaluatePage, STORE_STATE, storeApplication, storeCode, storeMap, storePage, storeRecord, storeType } from '@/wire/merchants'
import { ajax } from './client'
import { findCreatedRecordIn, FIRST_APPLICATION_KEPT, matchesSentText, MAYBE_DONE_QUESTION } from './writes/pendingWrites'

const get = { method: 'GET', needToken: true } as const
const post = { method: 'POST', isJson: true, needToken: true } as const
/** Returns latitude and longitude for a request, or empty strings without a position. */
const coordinatesOf = (at?: Position) => ({ lat: at?.latitude ?? '', lng: at?.longitude ?? '' })

export interface StoreQuery {
  synthesisSearch: StoreSort
  /** The kind of merchants; 0: all */
  typeSearch: number
  storeName: string
  /** The page number, starting at 1 */
  currentPage: number
}

export const storeNearby = (question: StoreQuery, at?: Position) =>
  ajax({ ...post, url: '/store/storeNearby', data: { ...question, ...coordinatesOf(at) }, reads: storePage })
/**
 * Fetches a merchant's public record. Rejects if the merchant has left; no error is shown, because the page itself says
 * so.
 */
export const getStoreInfo = (storeId: number | string) =>
  ajax({ ...get, url: '/store/getStoreInfo', params: { storeId }, reads: storeRecord, quiet: true })
export const getStoreApplication = (storeId: number | string, quiet = false) =>
  ajax({ ...get, url: '/store/getStoreInfo', params: { storeId }, reads: storeApplication, quiet })
export const storeCityList = (at?: Position) =>
  ajax({ ...post, url: '/store/storeCityList', data: coordinatesOf(at), reads: storeMap })
/** Fetches the user's own merchants, including applications; `data` may be missing if there are none. */
export const storeEnterList = () => ajax({ ...get, url: '/store/enterList', reads: list(storeApplication), mayBeEmpty: true })
const hasState = async (id: number | undefined, state: number) => !!(await storeEnterList()).data?.some(one => one.id === id && one.state === state)
/** Applies for a merchant account, or changes the application with this `id`. */
export const storeEnter = (form: MerchantApplicationForm & { id?: number }) => ajax({
  ...post,
  url: '/store/storeEnter',
  data: form,
  isDone: () => hasState(form.id, STORE_STATE.waiting),
  makes: form.id
    ? { what: `change of merchant ${form.id}`, firstVersionKept: FIRST_APPLICATION_KEPT }
    : {
        what: 'merchant application',
        mark: form.storeName,
        findExisting: async earlier => (await storeEnterList()).data?.some(one => one.state === STORE_STATE.waiting && matchesSentText(one.storeName, earlier)) ? {} : undefined,
      },
})
export const updateState = (id: number, state: number) => ajax({ ...post, url: '/store/updateState', data: { id, state }, isDone: () => hasState(id, state) })
/** Fetches a merchant's name and the URL for its printed QR code. */
export const getKvtStoreQc = (storeId: number) => ajax({ ...get, url: '/kvt/getKvtStoreQc', params: { storeId }, reads: storeCode })
/** Fetches the reviews of a merchant; `currentPage` starts at 0. */
export const storeEvaluateList = (storeId: number | string, currentPage: number) =>
  ajax({ ...get, url: '/storeEvaluate/list', params: { storeId, currentPage }, reads: evaluatePage })
/**
 * Finds the review that an earlier attempt has created. An anonymous one with the same text may be another user's, so
 * the user is asked.
 */
async function findOwnReview({ storeId, anonymity }: NewEvaluate, earlier: EarlierAttempt) {
  const { content } = (await storeEvaluateList(storeId, 0)).data
  const ownReviews = content.filter(one => one.anonymity ? anonymity : one.userName === useUser().user?.name)
  const existingReview = findCreatedRecordIn(ownReviews.map(({ content, createTime, anonymity }) => ({ text: content, createTime, anonymity })), earlier)
  return existingReview && { question: existingReview.anonymity ? MAYBE_DONE_QUESTION : undefined }
}
export const addEvaluate = (review: NewEvaluate) =>
  ajax({ ...post, url: '/storeEvaluate/addEvaluate', data: review, makes: { what: `review of merchant ${review.storeId}`, mark: review.content, findExisting: earlier => findOwnReview(review, earlier) } })
export const storeTypeList = (quiet = true) => ajax({ ...get, url: '/storeType/list', reads: list(storeType), quiet })
export const bannerList = (type: number) => ajax({ ...get, url: '/banner/list', params: { type }, reads: list(banner), quiet: true })
