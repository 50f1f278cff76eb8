import type { Id } from '@/common/ids'
import type { GenderFilter, GeoPosition } from '@/wire/near'
import { list } from '@/common/schema'
import { greeterPage, greetTotalRecord, nearbyUser } from '@/wire/near'
import { ajax } from './client'

const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

/** Sends the user's location and returns the users nearby. */
export const searchNearby = (query: GeoPosition & { gender: GenderFilter }) => ajax({ reads: list(nearbyUser), url: '/near/searchNearby', method: 'POST', data: query, isJson: true, needToken: true })
/** Deletes the user's location from the server. */
export const delUserPoint = () => post('/near/delUserPoint')
export const greetTotal = () => ajax({ reads: greetTotalRecord, url: '/userGreet/greetTotal', needToken: true, quiet: true })
export const addGreet = (greeting: { userKey: Id, content: string }) => post('/userGreet/addGreet', greeting)
/** Fetches the users who have greeted the signed-in user; `currentPage` starts at 0. */
export const addGreetList = (currentPage: number) => ajax({ reads: greeterPage, url: '/userGreet/addGreetList', params: { currentPage }, needToken: true })
export const delGreetList = () => post('/userGreet/delGreetList')
