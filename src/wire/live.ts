import type { Infer } from '@/common/schema'
import { flag, id, json, list, name, number, oneOf, optional, record, text } from '@/common/schema'
import { easyUser } from './user'

/** The types of live rooms. A room has the same id as its anchor. */
export const ROOM_TYPE = { video: 0, voice: 1 } as const
export const ROOM_VISIBILITY = { everybody: 0, chosen: 1, password: 2 } as const
export const SCREEN_DIRECTION = { landscape: 0, portrait: 1 } as const
/** What the anchor broadcasts: camera or screen */
export const STREAM_SOURCE = { camera: 0, screen: 1 } as const
/** The number of seats, including the anchor's */
export const SEAT_COUNT = { [ROOM_TYPE.video]: 7, [ROOM_TYPE.voice]: 9 } as const
export const MAX_ROOM_MANAGERS = 10
/** Categories in the list of rooms; `daily` are video rooms. */
export const ROOM_CATEGORY = { all: 0, daily: 1, voice: 2, password: 3, city: 4 } as const
/** The exchange rate between points and diamonds, which are used for gifts */
export const DIAMONDS_PER_POINT = 50
export const MAX_POINTS_FOR_DIAMONDS = 5000
/** Error codes for entering a room that has ended, or from which the user is banned */
export const ROOM_OVER = 500
export const BANNED_FROM_ROOM = 600

const direction = oneOf([0, 1], SCREEN_DIRECTION.portrait)
const roomType = oneOf([0, 1], ROOM_TYPE.video)
const viewers = oneOf([0, 1, 2], ROOM_VISIBILITY.everybody)

/** Additional data of a room, sent as JSON */
export const roomExtend = record({
  direction,
  streamType: oneOf([0, 1], STREAM_SOURCE.camera),
  /** The id of the room's chat */
  imInfo: text,
  /** Whether the anchor's own microphone is off */
  isBanMute: flag,
})
export type RoomExtend = Infer<typeof roomExtend>

export const imRoomInfo = record({
  /** The anchor's id, which is also the room's */
  uid: id,
  name,
  liveTitle: name,
  avatar: text,
  bgImg: text,
  lat: optional(number),
  lng: optional(number),
  pname: text,
  cityName: text,
  adName: text,
  viewAuthority: viewers,
  uidList: list(id),
  type: roomType,
  maxSeatCount: number,
  extend: text,
  version: number,
  /** Identifies the broadcast; included in every gift. */
  roomCode: text,
  /** The number of likes so far */
  giveNum: number,
  /** The total number of viewers */
  userSeeTotal: number,
})
export type ImRoomInfo = Infer<typeof imRoomInfo>

/** The data for starting a broadcast, with `type` as text */
export type NewRoom = Omit<ImRoomInfo, 'roomCode' | 'giveNum' | 'userSeeTotal' | 'type' | 'uid' | 'pname' | 'cityName' | 'adName'>
  & Partial<Pick<ImRoomInfo, 'pname' | 'cityName' | 'adName'>> & { type: '0' | '1' }

export const roomPage = record({ content: list(imRoomInfo), totalElements: number })

export const roomEntryCheck = record({
  /** Whether the room is live */
  flag,
  isSuperUser: flag,
  type: roomType,
  viewAuthority: viewers,
  /** Whether the user has already entered this broadcast's password */
  isPassed: flag,
})
export type RoomEntryCheck = Infer<typeof roomEntryCheck>

export const roomGiftTotal = record({ giftTotal: number })

export const anchorEndData = record({
  startRoomTime: number,
  endRoomTime: number,
  gainDiamond: number,
  increaseFans: number,
  audienceNum: number,
  watchFansNum: number,
  giveGiftUserNum: number,
  likeNum: number,
})
export type AnchorEndData = Infer<typeof anchorEndData>

/** A user in the audience list */
export const imUserInfo = record({
  uid: id,
  name,
  avatar: text,
  grade: number,
  /** Diamonds given in this room */
  userGiftNum: number,
  isSuperUser: flag,
  isManage: flag,
})
export type ImUserInfo = Infer<typeof imUserInfo>

export const audiencePage = record({
  total: number,
  userInfoList: list(imUserInfo),
  /** The signed-in user with the position in the list */
  imMeInfo: optional(record({ ...imUserInfo.entries, index: number })),
})
export type AudiencePage = Infer<typeof audiencePage>

/** A user's profile in a live room */
export const roomUserCard = record({
  userName: name,
  /** 0: followed by the signed-in user */
  isFollow: oneOf([0, 1], 1),
  isSuperUser: flag,
  isManage: flag,
  isVip: flag,
  /** The platform of the membership, "kvt" or "qvpl" */
  userBoundType: text,
  gender: optional(number),
  followCount: number,
  fansCount: number,
})
export type RoomUserCard = Infer<typeof roomUserCard>

export const imGift = record({ id, giftName: name, giftImg: text, giftPrice: number })
export type ImGift = Infer<typeof imGift>

export const giftAccount = record({
  grade: number,
  expNum: number,
  nextExpNum: number,
  /** Diamonds */
  integralBalance: number,
})
export type GiftAccount = Infer<typeof giftAccount>

export const roomManager = record({ manageId: id, username: name, avatar: text })
export type RoomManager = Infer<typeof roomManager>

export const followedAnchor = record({ followUid: id, name })
export type FollowedAnchor = Infer<typeof followedAnchor>

export const userPage = record({ content: list(easyUser), totalElements: number })

/** The content of a shared live room (message format 60) */
export const liveShareContent = record({
  id,
  name,
  title: name,
  userIcon: text,
  imageUrl: text,
  audience: number,
  type: roomType,
  viewAuthority: viewers,
})
export type LiveShareContent = Infer<typeof liveShareContent>

/** The account with which the user signs in to the room engine */
export const engineAccount = record({ uid: id, userSig: text, username: name, userImg: text })
export type EngineAccount = Infer<typeof engineAccount>

/** The contents of live-room packets */
export const audiencePacket = json(record({
  roomId: id,
  /** The name displayed in the room, and the account's */
  username: name,
  name,
  grade: number,
  isSuperUser: flag,
  userInfoList: list(record({ uid: id, avatar: text })),
  /** The total and the current number of viewers */
  userSeeTotal: number,
  total: number,
}))
export type AudiencePacket = Infer<typeof audiencePacket>
export const managerPacket = json(record({ roomId: optional(id), flag }))
export const likePacket = json(record({ roomId: optional(id), giveNum: number }))
export const giftPacket = json(record({ roomId: id, username: name, giftNum: number, giftId: id, avatar: text, grade: number }))
export type GiftPacket = Infer<typeof giftPacket>
export const welcomePacket = json(record({
  roomId: optional(id),
  isManage: flag,
  isFollow: oneOf([0, 1], 1),
  /** Only for returning viewers; new ones get these numbers in another packet. */
  userSeeTotal: optional(number),
  total: optional(number),
  userInfoList: list(record({ uid: id, avatar: text })),
}))
export type WelcomePacket = Infer<typeof welcomePacket>
