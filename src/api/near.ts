import type { Id } from '@/common/ids'
import type { GenderFilter, Whereabouts } from '@/wire/near'
import { list } from '@/common/read'
import { greeterPage, nearbyUser, greetTotal as totalOfGreetings } from '@/wire/near'
import { ajax } from './client'

const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true })

/** Tells where the user is, and who else is near. */
export const searchNearby = (query: Whereabouts & { gender: GenderFilter }) => ajax({ reads: list(nearbyUser), url: '/near/searchNearby', method: 'POST', data: query, isJson: true, needToken: true })
/** Forgets where the user is. */
export const delUserPoint = () => post('/near/delUserPoint')
export const greetTotal = () => ajax({ reads: totalOfGreetings, url: '/userGreet/greetTotal', needToken: true, quiet: true })
export const addGreet = (greeting: { userKey: Id, content: string }) => post('/userGreet/addGreet', greeting)
/** `currentPage` from 0 */
export const addGreetList = (currentPage: number) => ajax({ reads: greeterPage, url: '/userGreet/addGreetList', params: { currentPage }, needToken: true })
export const delGreetList = () => post('/userGreet/delGreetList')
