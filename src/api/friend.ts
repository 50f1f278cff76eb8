import type { Id } from '@/common/ids'
import type { Agreed, FriendApplicationForm } from '@/wire/friend'
import { sameId } from '@/common/ids'
import { id } from '@/common/read'
import { siteinfo } from '@/config/siteinfo'
import { userRecord } from '@/wire/account'
import { blackLists, foundUser, REFUSED } from '@/wire/friend'
import { userProfile } from '@/wire/user'
import { ajax } from './client'
import { findListed } from './findListed'
import { newFriendLlist } from './user'

export const getBlackList = () => ajax({ reads: blackLists, url: '/friend/getBlackList', needToken: true, quiet: true })

/** Blocks a person, and lifts the block */
export const addBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'DELETE', needToken: true })
export const deleteBlackList = (id: Id) => ajax({ url: `/friend/blacklist/${id}`, method: 'POST', needToken: true })

/** Ends a friendship from both sides. */
export const deleteFriend = (id: Id) => ajax({ url: `/friend/${id}`, method: 'DELETE', needToken: true })

/** The user behind a typed account */
export const getUserId = (account: string, quiet = false) => ajax({ reads: id, url: `/user/id/${encodeURIComponent(account)}`, quiet })

/** Another user's record, as far as this one may see it */
export const FindUserById = (id: Id, quiet = true) => ajax({ reads: userRecord, url: `/user/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

/** The user with this telephone, its area code before it */
export const FindUser = (telephone: string) => ajax({ reads: foundUser, url: `/user/find/${encodeURIComponent(telephone)}`, needToken: true })

const isFriend = async (fid: Id): Promise<boolean> =>
  (await ajax({ reads: userProfile, url: '/user/newUserInfo', params: { fid }, needToken: true, quiet: true })).data.isFriend === true
const post = (url: string, data: object, isDone: () => Promise<boolean>, params?: Record<string, unknown>) => ajax({ url, method: 'POST', data, params, isJson: true, needToken: true, isDone })

/** Who takes everybody is a friend at once, and can't be asked again. */
export const applyFriend = (form: FriendApplicationForm) => post(`/friend/apply/${encodeURIComponent(form.userKey)}`, form, () => isFriend(form.id), { message: form.message })
export const groupApply = (form: FriendApplicationForm) => post('/friend/groupApply', form, () => isFriend(form.id))

/** Both settle a request; one that was settled already is refused. */
export const agreeFriend = (uid: Id, alias: string) => post('/friend/accept', { uid, alias }, () => isFriend(uid)) as Promise<Agreed>
export const friendRefuse = (uid: Id) => post('/friend/refuse', { uid }, async () =>
  !!await findListed(async currentPage => (await newFriendLlist({ currentPage, ...siteinfo.requestPlace })).data, ({ fid, state }) => sameId(fid, uid) && state === REFUSED))
/** What the user calls a friend */
export const setFalias = (uid: Id, alias: string) => ajax({ url: '/friend/alias', method: 'POST', data: { uid, alias }, isJson: true, needToken: true })
