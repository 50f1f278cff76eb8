import type { Id } from '@/common/ids'
import type { Agreed, FriendApplicationForm } from '@/wire/friend'
import { id } from '@/common/read'
import { userRecord } from '@/wire/account'
import { blackLists, foundUser } from '@/wire/friend'
import { userProfile } from '@/wire/user'
import { ajax } from './client'

export const getBlackList = () => ajax({ reads: blackLists, url: '/friend/getBlackList', needToken: true, quiet: true })

/** Blocks a person, and lifts the block */
export const addBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'DELETE', needToken: true })
export const deleteBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'POST', needToken: true, anew: true })

/** Ends a friendship from both sides. */
export const deleteFriend = (id: Id) => ajax({ url: `/friend/${id}`, method: 'DELETE', needToken: true })

/** The user behind a typed account */
export const getUserId = (account: string) => ajax({ reads: id, url: `/user/id/${encodeURIComponent(account)}` })

const post = (url: string, data: object, params?: Record<string, unknown>) => ajax({ url, method: 'POST', data, params, isJson: true, needToken: true })

/** Another user's record, as far as this one may see it */
export const FindUserById = (id: Id, quiet = true) => ajax({ reads: userRecord, url: `/user/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

/** The user with this telephone, its area code before it */
export const FindUser = (telephone: string) => ajax({ reads: foundUser, url: `/user/find/${encodeURIComponent(telephone)}`, needToken: true })

export const applyFriend = (form: FriendApplicationForm) => post(`/friend/apply/${encodeURIComponent(form.userKey)}`, form, { message: form.message })
export const groupApply = (form: FriendApplicationForm) => post('/friend/groupApply', form)

const isFriend = async (fid: Id): Promise<boolean> =>
  (await ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet: true })).data.isFriend === true
/** Both settle a request; one that was settled already is refused. */
const settle = (url: string, data: { uid: Id, alias?: string }, isGone: () => Promise<boolean>) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, isGone })
export const agreeFriend = (uid: Id, alias: string) => settle('/friend/accept', { uid, alias }, () => isFriend(uid)) as Promise<Agreed>
export const friendRefuse = (uid: Id) => settle('/friend/refuse', { uid }, async () => true)
/** What the user calls a friend */
export const setFalias = (uid: Id, alias: string) => ajax({ url: '/friend/alias', method: 'POST', data: { uid, alias }, isJson: true, needToken: true, anew: true })
