import type { AjaxOptions } from './client'
import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import type { NewRoom } from '@/wire/live'
import { flag, list, record, text } from '@/common/schema'
import { anchorEndData, audiencePage, engineAccount, followedAnchor, giftAccount, imGift, imRoomInfo, roomEntryCheck, roomGiftTotal, roomManager, roomPage, roomUserCard, userPage } from '@/wire/live'
import { easyUser, qvVip } from '@/wire/user'
import { ajax } from './client'

const get = <Of extends Schema>(url: string, reads: Of, params: Record<string, unknown> = {}) =>
  ajax({ url, params, needToken: true, reads })
const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })
const postAndRead = <Of extends Schema>(url: string, reads: Of, data: object = {}) =>
  ajax({ url, method: 'POST', data, isJson: true, needToken: true, reads })

export interface RoomQuery {
  type?: number
  /** The page number, starting at 1 */
  currentPage: number
  size: number
  /** Province and city, to list only rooms from there */
  pname?: string
  cityName?: string
  /** Only rooms whose title contains this text */
  liveTitle?: string
}

export const getRoomList = (query: RoomQuery) => get('/imRoomInfo/list', roomPage, { ...query })
/** Fetches whether a room is live, and what is needed to enter it. */
export const getImRoomIng = (roomId: Id, version: number) => get('/imRoomInfo/getImRoomIng', roomEntryCheck, { roomId, version })
export const verifyImRoomCOde = (roomId: Id, imRoomPwd: string) =>
  ajax({ url: '/imRoomInfo/verifyImRoomCOde', params: { roomId, imRoomPwd }, needToken: true, mayBeEmpty: true })
/** Creates a random password for the user's next live room, and returns it. */
export const createImRoomCOde = () => postAndRead('/imRoomInfo/createImRoomCOde', text)
export const getImRoomCOde = () => postAndRead('/imRoomInfo/getImRoomCOde', text)
/**
 * Fetches the data of a live room. Rejects with `ROOM_OVER` if the broadcast has ended, and with `BANNED_FROM_ROOM` if
 * the user may not enter.
 */
export const getRoomInfo = (roomId: Id, attempt: Pick<AjaxOptions, 'quiet' | 'callerRetries'> = {}) =>
  ajax({ url: '/imRoomInfo/getUserImRoomInfo', params: { roomId }, needToken: true, ...attempt, reads: imRoomInfo })
export const addRoomInfo = (room: NewRoom) => post('/imRoomInfo/add', room)
export const updateExtend = (uid: Id, extend: string, quiet: boolean) =>
  ajax({ url: '/imRoomInfo/updateExtend', method: 'POST', data: { uid, extend }, isJson: true, needToken: true, mayBeEmpty: true, quiet })
/**
 * Fetches the value of all gifts in the user's current broadcast. Errors aren't shown, because the anchor's page asks
 * every few seconds.
 */
export const getRoomGiftTotal = () => ajax({ url: '/imRoomInfo/getRoomGiftTotal', needToken: true, quiet: true, reads: roomGiftTotal })
/**
 * Ends the user's current broadcast and returns its statistics. With a `roomCode`, no other broadcast is ended, if the
 * server supports it.
 */
export const leaveImRoom = (roomCode?: string, signal?: AbortSignal, quiet = false) =>
  ajax({ url: '/imRoomInfo/leaveImRoom', method: 'POST', data: { roomCode }, signal, quiet, keepalive: true, isJson: true, needToken: true, reads: anchorEndData })

/** For how long a super user can ban an anchor from broadcasting: labels, and the `stopType` for `stopLiveRoom` */
export const BAN_DURATIONS = [['1小时', 1], ['1天', 2], ['3天', 3], ['一个月', 4], ['永久', 5]] as const
export const stopLiveRoom = (roomId: Id, stopType: number) => post('/imRoomInfo/stopLiveBroadcast', { roomId, stopType })
export const closeLiveRoom = (roomId: Id) => post('/imRoomInfo/superUserCloseRoom', { roomId })

export const getAudienceList = (roomId: Id, currentPage = 1, size = 200) => get('/imUserInfo/getRoomUserInfo', audiencePage, { roomId, currentPage, size })
/**
 * Joins a room over HTTP, for clients without a connection to the room engine. Leaving, heartbeats and messages have
 * such requests, too.
 */
export const addAudience = (roomId: Id) => post('/imUserInfo/add', { roomId })
export const deleteAudience = (roomId: Id) => post('/imUserInfo/delete', { roomId })
export const userOrRoomHeartbeat = (roomId: Id) => ajax({ url: '/imUserInfo/userOrRoomHeartbeat', params: { roomId }, needToken: true, quiet: true })
export const userSendRoomMessage = (roomId: Id, content: string) => ajax({ url: '/imUserInfo/userSendRoomMessage', params: { roomId, content }, needToken: true })
/** Bans a viewer from the room's chat. */
export const forbidReview = (roomId: Id, userId: Id) => ajax({ url: '/imUserInfo/forbidReview', params: { roomId, userId }, needToken: true })
/** Returns the URL to which streaming software can send the user's broadcast. */
export const getRtmpUrl = () => get('/txIm/getRtmpUrl', text)
/** Returns a user, chosen by the server, with whom an anchor can try out a live room. */
export const getTestUser = () => get('/user/getTestUser', easyUser)
/** Returns whether the user is a paying member of the sister platform. */
export const getUserVipByUid = (uid: Id) => get('/kvt/getUserVipByUid', qvVip, { uid })

/** Sends likes for a live room. Each request adds to the total, so it is never retried. */
export const userGive = (roomId: Id, giveNumber: number) =>
  ajax({ url: '/imUserInfo/userGive', params: { roomId, giveNumber }, needToken: true, mayBeEmpty: true })
export const getImUserInfo = (roomId: Id, userId: Id, quiet = false) =>
  ajax({ url: '/user/getImUserInfo', params: { roomId, userId }, needToken: true, quiet, reads: roomUserCard })

export const giftList = (quiet = false) => ajax({ url: '/imGift/list', needToken: true, quiet, reads: list(imGift) })
export const userGradeIntegral = (quiet = false) => ajax({ url: '/imUserGiftInfo/userGradeIntegral', needToken: true, quiet, reads: giftAccount })

export interface GivenGift {
  giftId: number
  giftNum: number
  /** The encrypted room id */
  receiveKey: string
  roomId: Id
  roomCode: string
}
export const userGiveGift = (gift: GivenGift) =>
  ajax({ url: '/imUserGiftInfo/userGiveGift', method: 'POST', data: gift, isJson: true, needToken: true, callerRetries: true, makes: { what: `gift in room ${gift.roomId}`, everyTapCounts: true }, reads: giftAccount })

export const addRoomManage = (roomId: Id, manageId: Id) => post('/imRoomManage/addRoomManage', { roomId, manageId })
export const delRoomManage = (roomId: Id, manageId: Id) => post('/imRoomManage/delRoomManage', { roomId, manageId })
export const roomManageList = (roomId: Id) => get('/imRoomManage/roomManageList', list(roomManager), { roomId })
export const isRoomManage = (roomId: Id, manageId: Id) => postAndRead('/imRoomManage/isRoomManage', flag, { roomId, manageId })

/** Bans the user `blackUid` from a live room; `uid` is the signed-in user. */
export const addImBlackUser = (roomId: Id, uid: Id, blackUid: Id) => post('/imBlackUser/addImBlackUser', { roomId, uid, blackUid })

/** Fetches the followed anchors who are live now. */
export const getUserAnchorList = () => ajax({ url: '/userAnchorRelation/getUserAnchorList', needToken: true, quiet: true, reads: record({ content: list(followedAnchor) }) })
export const userIsFollowAnchor = (followUid: Id) => ajax({ url: '/userAnchorRelation/userIsFollowAnchor', params: { followUid }, needToken: true, quiet: true, reads: flag })
export const getStoreInfo = () => get('/txIm/genUserSig', engineAccount)

/** Fetches the users who were chosen as viewers of the last private broadcast. */
export const getViewAuthorityList = () => get('/imViewAuthority/getViewAuthorityList', list(easyUser))
export const getFriendEasyInfo = () => get('/friend/getFriendEasyInfo', list(easyUser))
export const getUserByName = (name: string, currentPage: number, size: number) => get('/user/getUserByName', userPage, { name, currentPage, size })
