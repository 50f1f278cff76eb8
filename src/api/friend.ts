import type { UserRecord } from './account'
import type { ApiEnvelope } from './client'
import type { Id } from '@/common/ids'
import { ajax } from './client'

export interface BlackLists {
  /** Whom the user blocked */
  myBlackList?: UserRecord[]
  /** Who blocked the user */
  friendBlackList?: UserRecord[]
}

export const getBlackList = () => ajax<BlackLists>({ url: '/friend/getBlackList', needToken: true, quiet: true })

/** Out of the user's life, and in again */
export const addBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'DELETE', needToken: true })
export const deleteBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'POST', needToken: true })

/** Ends a friendship from both sides. */
export const deleteFriend = (id: Id) => ajax({ url: `/friend/${id}`, method: 'DELETE', needToken: true })

/** The user behind a typed account */
export const getUserId = (account: string) => ajax<number>({ url: `/user/id/${encodeURIComponent(account)}` })

const post = (url: string, data: object, params?: Record<string, unknown>) => ajax({ url, method: 'POST', data, params, isJson: true, needToken: true })

/** Another user's record, as far as this one may see it */
export const FindUserById = (id: Id, quiet = true) => ajax<UserRecord>({ url: `/user/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

export type FoundUser = UserRecord & { userKey: string }

/** The user with this telephone, its area code before it */
export const FindUser = (telephone: string) => ajax<FoundUser>({ url: `/user/find/${encodeURIComponent(telephone)}`, needToken: true })

export interface FriendApplicationForm {
  id: Id
  /** 0 when only the id is known */
  userKey: Id
  /** The group in which the two met; 0 for none */
  groupId: Id
  message: string
  lng: number
  lat: number
}

export const applyFriend = (form: FriendApplicationForm) => post(`/friend/apply/${encodeURIComponent(form.userKey)}`, form, { message: form.message })
export const groupApply = (form: FriendApplicationForm) => post('/friend/groupApply', form)
/** `timestamp`: when the friendship began, by the server's clock */
export type Agreed = ApiEnvelope & { timestamp: number }

export const agreeFriend = (uid: Id, alias: string) => post('/friend/accept', { uid, alias }) as Promise<Agreed>
export const friendRefuse = (uid: Id) => post('/friend/refuse', { uid })
/** What the user calls a friend */
export const setFalias = (uid: Id, alias: string) => post('/friend/alias', { uid, alias })
