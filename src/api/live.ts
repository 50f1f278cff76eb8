import type { Id } from '@/common/ids'
import type { Reader } from '@/common/read'
import type { NewRoom } from '@/wire/live'
import { flag, list, record, text } from '@/common/read'
import { anchorEndData, audiencePage, engineAccount, followedAnchor, giftAccount, imGift, imRoomInfo, roomEntryCheck, roomGiftTotal, roomManager, roomPage, roomUserCard, userPage } from '@/wire/live'
import { easyUser, qvVip } from '@/wire/user'
import { ajax } from './client'

const get = <Of extends Reader>(url: string, reads: Of, params: Record<string, unknown> = {}) =>
  ajax({ url, params, needToken: true, reads })
const post = (url: string, data: object = {}) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })
const postFor = <Of extends Reader>(url: string, reads: Of, data: object = {}) =>
  ajax({ url, method: 'POST', data, isJson: true, needToken: true, reads })

export interface RoomQuery {
  type?: number
  /** From 1 on */
  currentPage: number
  size: number
  /** For the same city */
  pname?: string
  cityName?: string
  /** Only rooms whose title holds it */
  liveTitle?: string
}

export const getRoomList = (query: RoomQuery) => get('/imRoomInfo/list', roomPage, { ...query })
/** Whether a room is on air, and how it may be entered */
export const getImRoomIng = (roomId: Id, version: number) => get('/imRoomInfo/getImRoomIng', roomEntryCheck, { roomId, version })
export const verifyImRoomCOde = (roomId: Id, imRoomPwd: string) =>
  ajax({ url: '/imRoomInfo/verifyImRoomCOde', params: { roomId, imRoomPwd }, needToken: true, mayBeEmpty: true })
/** A new password for the next room of the user, and the one that the room has */
export const createImRoomCOde = () => postFor('/imRoomInfo/createImRoomCOde', text)
export const getImRoomCOde = () => postFor('/imRoomInfo/getImRoomCOde', text)
/** Refuses with `ROOM_OVER` or `SHUT_OUT`. */
export const getRoomInfo = (roomId: Id, quiet = false) =>
  ajax({ url: '/imRoomInfo/getUserImRoomInfo', params: { roomId }, needToken: true, quiet, reads: imRoomInfo })
export const addRoomInfo = (room: NewRoom, signal: AbortSignal) =>
  ajax({ url: '/imRoomInfo/add', method: 'POST', data: room, isJson: true, needToken: true, mayBeEmpty: true, signal })
export const updateExtend = (uid: Id, extend: string, quiet: boolean) =>
  ajax({ url: '/imRoomInfo/updateExtend', method: 'POST', data: { uid, extend }, isJson: true, needToken: true, mayBeEmpty: true, quiet })
/** Asked every few seconds by the anchor's room */
export const getRoomGiftTotal = () => ajax({ url: '/imRoomInfo/getRoomGiftTotal', needToken: true, quiet: true, reads: roomGiftTotal })
/** Ends the user's own room, if it is still on air; only the broadcast of that code, where the server knows them. */
export const leaveImRoom = (roomCode?: string, signal?: AbortSignal, quiet = false) =>
  ajax({ url: '/imRoomInfo/leaveImRoom', method: 'POST', data: { roomCode }, signal, quiet, isJson: true, needToken: true, reads: anchorEndData })

/** How long a super user keeps an anchor off the air */
export const BAN_TIMES = [['1小时', 1], ['1天', 2], ['3天', 3], ['一个月', 4], ['永久', 5]] as const
export const stopLiveRoom = (roomId: Id, stopType: number) => post('/imRoomInfo/stopLiveBroadcast', { roomId, stopType })
export const closeLiveRoom = (roomId: Id) => post('/imRoomInfo/superUserCloseRoom', { roomId })

export const getAudienceList = (roomId: Id, currentPage = 1, size = 200) => get('/imUserInfo/getRoomUserInfo', audiencePage, { roomId, currentPage, size })
/** Presence and speech for a client without a line to the room engine: each says over HTTP what the line says otherwise. */
export const addAudience = (roomId: Id) => post('/imUserInfo/add', { roomId })
export const deleteAudience = (roomId: Id) => post('/imUserInfo/delete', { roomId })
export const userOrRoomHeartbeat = (roomId: Id) => ajax({ url: '/imUserInfo/userOrRoomHeartbeat', params: { roomId }, needToken: true, quiet: true })
export const userSendRoomMessage = (roomId: Id, content: string) => ajax({ url: '/imUserInfo/userSendRoomMessage', params: { roomId, content }, needToken: true })
/** Lets a viewer write no more in the room's chat. */
export const forbidReview = (roomId: Id, userId: Id) => ajax({ url: '/imUserInfo/forbidReview', params: { roomId, userId }, needToken: true })
/** Where the user's own broadcast can be sent by a program for recording */
export const getRtmpUrl = () => get('/txIm/getRtmpUrl', text)
/** Somebody to try a room with */
export const getTestUser = () => get('/user/getTestUser', easyUser)
/** Whether the user is a member of the sister platform */
export const getUserVipByUid = (uid: Id) => get('/kvt/getUserVipByUid', qvVip, { uid })

/** As many likes a moment later are more likes. */
export const userGive = (roomId: Id, giveNumber: number) =>
  ajax({ url: '/imUserInfo/userGive', params: { roomId, giveNumber }, needToken: true, mayBeEmpty: true })
export const getImUserInfo = (roomId: Id, userId: Id, quiet = false) =>
  ajax({ url: '/user/getImUserInfo', params: { roomId, userId }, needToken: true, quiet, reads: roomUserCard })

export const giftList = (quiet = false) => ajax({ url: '/imGift/list', needToken: true, quiet, reads: list(imGift) })
export const userGradeIntegral = (quiet = false) => ajax({ url: '/imUserGiftInfo/userGradeIntegral', needToken: true, quiet, reads: giftAccount })

export interface GivenGift {
  giftId: number
  giftNum: number
  /** The room's id under the app's cipher */
  receiveKey: string
  roomId: Id
  roomCode: string
}
export const userGiveGift = (gift: GivenGift) =>
  ajax({ url: '/imUserGiftInfo/userGiveGift', method: 'POST', data: gift, isJson: true, needToken: true, patient: true, makes: { what: 'gift', everyTapCounts: true }, reads: giftAccount })

export const addRoomManage = (roomId: Id, manageId: Id) => post('/imRoomManage/addRoomManage', { roomId, manageId })
export const delRoomManage = (roomId: Id, manageId: Id) => post('/imRoomManage/delRoomManage', { roomId, manageId })
export const roomManageList = (roomId: Id) => get('/imRoomManage/roomManageList', list(roomManager), { roomId })
export const isRoomManage = (roomId: Id, manageId: Id) => postFor('/imRoomManage/isRoomManage', flag, { roomId, manageId })

/** `uid` bans `blackUid` from the room. */
export const addImBlackUser = (roomId: Id, uid: Id, blackUid: Id) => post('/imBlackUser/addImBlackUser', { roomId, uid, blackUid })

/** Those whom the user follows and who are on air */
export const getUserAnchorList = () => ajax({ url: '/userAnchorRelation/getUserAnchorList', needToken: true, quiet: true, reads: record({ content: list(followedAnchor) }) })
export const userIsFollowAnchor = (followUid: Id) => ajax({ url: '/userAnchorRelation/userIsFollowAnchor', params: { followUid }, needToken: true, quiet: true, reads: flag })
export const getStoreInfo = () => get('/txIm/genUserSig', engineAccount)

/** Whom the user has chosen for the last room that not everybody could see */
export const getViewAuthorityList = () => get('/imViewAuthority/getViewAuthorityList', list(easyUser))
export const getFriendEasyInfo = () => get('/friend/getFriendEasyInfo', list(easyUser))
export const getUserByName = (name: string, currentPage: number, size: number) => get('/user/getUserByName', userPage, { name, currentPage, size })
