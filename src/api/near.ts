import type { Id } from '@/common/ids'
import { ajax } from './client'

export interface Whereabouts {
  lng: number
  lat: number
}

/** Somebody near the user */
export interface NearbyUser {
  id: number
  name: string
  motto: string
  /** 0 female, 1 male */
  gender?: number
  /** Addresses a greeting or a friend request */
  userKey: Id
  /** In kilometres */
  distance: number
}

/** Somebody who has greeted the user */
export interface Greeter extends NearbyUser {
  content: string
  /** 1: they are friends now. */
  greetState: number
}

export interface GreeterPage {
  totalPages: number
  content: Greeter[]
}

export interface GreetTotal {
  total: number
  /** Who greeted last */
  userId: number
}

/** "" finds everybody. */
export type GenderFilter = '' | 0 | 1

const post = <T = unknown>(url: string, data: object = {}) => ajax<T>({ url, method: 'POST', data, isJson: true, needToken: true })

/** Tells where the user is, and who else is near. */
export const searchNearby = (query: Whereabouts & { gender: GenderFilter }) => ajax<NearbyUser[]>({ url: '/near/searchNearby', method: 'POST', data: query, isJson: true, needToken: true, isList: true })
/** Forgets where the user is. */
export const delUserPoint = () => post('/near/delUserPoint')
export const greetTotal = () => ajax<GreetTotal>({ url: '/userGreet/greetTotal', needToken: true, quiet: true })
export const addGreet = (greeting: { userKey: Id, content: string }) => post('/userGreet/addGreet', greeting)
/** `currentPage` from 0 */
export const addGreetList = (currentPage: number) => ajax<GreeterPage>({ url: '/userGreet/addGreetList', params: { currentPage }, needToken: true })
export const delGreetList = () => post('/userGreet/delGreetList')
