import type { Id } from '@/common/ids'
import type { AcceptedFriendship, FriendApplicationForm } from '@/wire/friend'
import { sameId } from '@/common/ids'
import { id } from '@/common/schema'
import { siteinfo } from '@/config/siteinfo'
import { userRecord } from '@/wire/account'
import { blackLists, foundUser, REQUEST_REFUSED } from '@/wire/friend'
import { userProfile } from '@/wire/user'
import { ajax } from './client'
import { findInPages } from './findInPages'
import { newFriendLlist } from './user'

export const getBlackList = () => ajax({ reads: blackLists, url: '/friend/getBlackList', needToken: true, quiet: true })

/** Adds a user to the blacklist. The methods are no mistake: on this endpoint, DELETE adds and POST removes. */
export const addBlackList = (userId: Id) => ajax({ url: `/friend/blacklist/${userId}`, method: 'DELETE', needToken: true })
export const deleteBlackList = (userId: Id) => ajax({ url: `/friend/blacklist/${userId}`, method: 'POST', needToken: true })

/** Ends a friendship for both users. */
export const deleteFriend = (userId: Id) => ajax({ url: `/friend/${userId}`, method: 'DELETE', needToken: true })

/** Finds a user's id by the account entered to sign in: the area code, then the telephone number or the user name. */
export const getUserId = (account: string, quiet = false) => ajax({ reads: id, url: `/user/id/${encodeURIComponent(account)}`, quiet })

/** Fetches another user's record with the fields visible to the signed-in user. */
export const FindUserById = (userId: Id, quiet = true) => ajax({ reads: userRecord, url: `/user/${userId}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

/** Finds a user by telephone number, including the area code. */
export const FindUser = (telephone: string) => ajax({ reads: foundUser, url: `/user/find/${encodeURIComponent(telephone)}`, needToken: true })

const isFriend = async (fid: Id): Promise<boolean> =>
  (await ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet: true })).data.isFriend === true
const post = (url: string, data: object, isDone: () => Promise<boolean>, params?: Record<string, unknown>) => ajax({ url, method: 'POST', data, params, isJson: true, needToken: true, isDone })

/**
 * Sends a friend request. A user who accepts everybody becomes a friend at once: if a retry is refused for that reason,
 * it counts as a success.
 */
export const applyFriend = (form: FriendApplicationForm) => post(`/friend/apply/${encodeURIComponent(form.userKey)}`, form, () => isFriend(form.id), { message: form.message })
export const groupApply = (form: FriendApplicationForm) => post('/friend/groupApply', form, () => isFriend(form.id))

/**
 * Accepts a friend request. If a retry is refused because the request is already answered, that counts as a success.
 */
export const agreeFriend = (uid: Id, alias: string) => post('/friend/accept', { uid, alias }, () => isFriend(uid)) as Promise<AcceptedFriendship>
export const friendRefuse = (uid: Id) => post('/friend/refuse', { uid }, async () =>
  !!await findInPages(async currentPage => (await newFriendLlist({ currentPage, ...siteinfo.requestPlace })).data, ({ fid, state }) => sameId(fid, uid) && state === REQUEST_REFUSED))
/** Sets the signed-in user's private name for a friend. */
export const setFalias = (uid: Id, alias: string) => ajax({ url: '/friend/alias', method: 'POST', data: { uid, alias }, isJson: true, needToken: true })
