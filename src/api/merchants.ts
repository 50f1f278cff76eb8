import type { EarlierAttempt } from './writes/pendingWrites'
import type { Position } from '@/platform/position'
import type { JoiningForm, NewEvaluate, StoreSort } from '@/wire/merchants'
import { list } from '@/common/read'
import { useUser } from '@/store/user'
import { banner, evaluatePage, STORE_STATE, storeApplication, storeCode, storeMap, storePage, storeRecord, storeType } from '@/wire/merchants'
import { ajax } from './client'
import { findPublished, FIRST_APPLICATION_STANDS, hasMark, MAYBE_DONE } from './writes/pendingWrites'

const get = { method: 'GET', needToken: true } as const
const post = { method: 'POST', isJson: true, needToken: true } as const
/** Without a position both are empty. */
const whereOf = (at?: Position) => ({ lat: at?.latitude ?? '', lng: at?.longitude ?? '' })

export interface StoreQuestion {
  synthesisSearch: StoreSort
  /** 0: all types */
  typeSearch: number
  storeName: string
  /** From 1 */
  currentPage: number
}

export const storeNearby = (question: StoreQuestion, at?: Position) =>
  ajax({ ...post, url: '/store/storeNearby', data: { ...question, ...whereOf(at) }, reads: storePage })
/** Fails for a merchant that has left: the page says so itself. */
export const getStoreInfo = (storeId: number | string) =>
  ajax({ ...get, url: '/store/getStoreInfo', params: { storeId }, reads: storeRecord, quiet: true })
export const getOwnStore = (storeId: number | string, quiet = false) =>
  ajax({ ...get, url: '/store/getStoreInfo', params: { storeId }, reads: storeApplication, quiet })
export const storeCityList = (at?: Position) =>
  ajax({ ...post, url: '/store/storeCityList', data: whereOf(at), reads: storeMap })
/** Whoever has none may get no list. */
export const storeEnterList = () => ajax({ ...get, url: '/store/enterList', reads: list(storeApplication), mayBeEmpty: true })
const stateIs = async (id: number | undefined, state: number) => !!(await storeEnterList()).data?.some(one => one.id === id && one.state === state)
/** With an `id` it changes that application. */
export const storeEnter = (form: JoiningForm & { id?: number }) => ajax({
  ...post,
  url: '/store/storeEnter',
  data: form,
  isDone: () => stateIs(form.id, STORE_STATE.waiting),
  makes: form.id
    ? { what: `change of merchant ${form.id}`, firstStands: FIRST_APPLICATION_STANDS }
    : {
        what: 'merchant application',
        mark: form.storeName,
        findExisting: async earlier => (await storeEnterList()).data?.some(one => one.state === STORE_STATE.waiting && hasMark(one.storeName, earlier)) ? {} : undefined,
      },
})
export const updateState = (id: number, state: number) => ajax({ ...post, url: '/store/updateState', data: { id, state }, isDone: () => stateIs(id, state) })
/** What the owner of a merchant hangs up: its name and the address behind its QR code */
export const getKvtStoreQc = (storeId: number) => ajax({ ...get, url: '/kvt/getKvtStoreQc', params: { storeId }, reads: storeCode })
/** `currentPage` from 0 */
export const storeEvaluateList = (storeId: number | string, currentPage: number) =>
  ajax({ ...get, url: '/storeEvaluate/list', params: { storeId, currentPage }, reads: evaluatePage })
/** Nobody knows whose an anonymous review is: one with the same words is good enough for a question, no more. */
async function ownReview({ storeId, anonymity }: NewEvaluate, earlier: EarlierAttempt) {
  const { content } = (await storeEvaluateList(storeId, 0)).data
  const own = content.filter(one => one.anonymity ? anonymity : one.userName === useUser().user?.name)
  const found = findPublished(own.map(({ content, createTime, anonymity }) => ({ text: content, createTime, anonymity })), earlier)
  return found && { question: found.anonymity ? MAYBE_DONE : undefined }
}
export const addEvaluate = (review: NewEvaluate) =>
  ajax({ ...post, url: '/storeEvaluate/addEvaluate', data: review, makes: { what: `review of merchant ${review.storeId}`, mark: review.content, findExisting: earlier => ownReview(review, earlier) } })
export const storeTypeList = (quiet = true) => ajax({ ...get, url: '/storeType/list', reads: list(storeType), quiet })
export const bannerList = (type: number) => ajax({ ...get, url: '/banner/list', params: { type }, reads: list(banner), quiet: true })
