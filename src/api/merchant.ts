import type { Position } from '@/platform/position'
import type { JoiningForm, NewEvaluate, StoreSort } from '@/wire/merchant'
import { list } from '@/common/read'
import { banner, evaluatePage, storeApplication, storeMap, storePage, storeRecord, storeType } from '@/wire/merchant'
import { ajax } from './client'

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
export const getOwnStore = (storeId: number | string) =>
  ajax({ ...get, url: '/store/getStoreInfo', params: { storeId }, reads: storeApplication })
export const storeCityList = (at?: Position) =>
  ajax({ ...post, url: '/store/storeCityList', data: whereOf(at), reads: storeMap })
/** With an `id` it changes that application. */
export const storeEnter = (form: JoiningForm & { id?: number }) => ajax({ ...post, url: '/store/storeEnter', data: form })
/** Whoever has none may get no list. */
export const storeEnterList = () => ajax({ ...get, url: '/store/enterList', reads: list(storeApplication), mayBeEmpty: true })
/** `number` names the step: out, in and out again are three, though the first answer got lost. */
export const updateState = (id: number, state: number, number: string) => ajax({ ...post, url: '/store/updateState', data: { id, state }, number })
/** `currentPage` from 0 */
export const storeEvaluateList = (storeId: number | string, currentPage: number) =>
  ajax({ ...get, url: '/storeEvaluate/list', params: { storeId, currentPage }, reads: evaluatePage })
export const addEvaluate = (review: NewEvaluate) => ajax({ ...post, url: '/storeEvaluate/addEvaluate', data: review })
export const storeTypeList = () => ajax({ ...get, url: '/storeType/list', reads: list(storeType), quiet: true })
export const bannerList = (type: number) => ajax({ ...get, url: '/banner/list', params: { type }, reads: list(banner), quiet: true })
