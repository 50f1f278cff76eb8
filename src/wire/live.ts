import type { Read } from '@/common/read'
import { flag, id, json, list, maybe, name, number, oneOf, record, text } from '@/common/read'
import { easyUser } from './user'

/** A room has the id of its anchor: everybody has one room. */
export const ROOM = { video: 0, voice: 1 } as const
export const VIEWERS = { everybody: 0, chosen: 1, password: 2 } as const
export const DIRECTION = { landscape: 0, portrait: 1 } as const
/** What of the anchor is shown: the camera or the screen */
export const STREAM = { camera: 0, screen: 1 } as const
/** The anchor's seat is one of them. */
export const SEATS = { [ROOM.video]: 7, [ROOM.voice]: 9 } as const
export const MOST_MANAGERS = 10
/** All rooms, those with a picture, with voices only, with a password, and of the same city */
export const CATEGORY = { all: 0, daily: 1, voice: 2, password: 3, city: 4 } as const
/** What a point becomes in gifts, and what an anchor gets a point for */
export const DIAMONDS_A_POINT = 50
export const MOST_POINTS_FOR_DIAMONDS = 5000
/** The codes with which a room refuses */
export const ROOM_OVER = 500
export const SHUT_OUT = 600

const direction = oneOf([0, 1], DIRECTION.portrait)
const roomType = oneOf([0, 1], ROOM.video)
const viewers = oneOf([0, 1, 2], VIEWERS.everybody)

/** What a room's record says beside its fields, as JSON text */
export const roomExtend = record({
  direction,
  streamType: oneOf([0, 1], STREAM.camera),
  /** The room's chat group */
  imInfo: text,
  /** The anchor's own microphone is off. */
  isBanMute: flag,
})
export type RoomExtend = Read<typeof roomExtend>

export const imRoomInfo = record({
  /** The anchor, and the room */
  uid: id,
  name,
  liveTitle: name,
  avatar: text,
  bgImg: text,
  lat: maybe(number),
  lng: maybe(number),
  pname: text,
  cityName: text,
  adName: text,
  viewAuthority: viewers,
  uidList: list(id),
  type: roomType,
  maxSeatCount: number,
  extend: text,
  version: number,
  /** Names this broadcast; every gift carries it. */
  roomCode: text,
  /** Likes so far */
  giveNum: number,
  /** How many have watched */
  userSeeTotal: number,
})
export type ImRoomInfo = Read<typeof imRoomInfo>

/** How a new room is sent: its type as a text */
export type NewRoom = Omit<ImRoomInfo, 'roomCode' | 'giveNum' | 'userSeeTotal' | 'type' | 'uid' | 'pname' | 'cityName' | 'adName'>
  & Partial<Pick<ImRoomInfo, 'pname' | 'cityName' | 'adName'>> & { type: '0' | '1' }

export const roomPage = record({ content: list(imRoomInfo), totalElements: number })

export const roomEntryCheck = record({
  /** It is on air. */
  flag,
  isSuperUser: flag,
  type: roomType,
  viewAuthority: viewers,
  /** The user has typed the password of this broadcast before. */
  isPassed: flag,
})
export type RoomEntryCheck = Read<typeof roomEntryCheck>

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
export type AnchorEndData = Read<typeof anchorEndData>

/** Somebody in a room, as its audience list shows people */
export const imUserInfo = record({
  uid: id,
  name,
  avatar: text,
  grade: number,
  /** Diamonds given to this room */
  userGiftNum: number,
  isSuperUser: flag,
  isManage: flag,
})
export type ImUserInfo = Read<typeof imUserInfo>

export const audiencePage = record({
  total: number,
  userInfoList: list(imUserInfo),
  /** The signed-in user, with their place in the list */
  imMeInfo: maybe(record({ ...imUserInfo.entries, index: number })),
})
export type AudiencePage = Read<typeof audiencePage>

/** One user as a room sees him */
export const roomUserCard = record({
  userName: name,
  /** 0: whoever asks follows this one */
  isFollow: oneOf([0, 1], 1),
  isSuperUser: flag,
  isManage: flag,
  isVip: flag,
  /** Where the membership comes from: "kvt" or "qvpl" */
  userBoundType: text,
  gender: maybe(number),
  followCount: number,
  fansCount: number,
})
export type RoomUserCard = Read<typeof roomUserCard>

export const imGift = record({ id, giftName: name, giftImg: text, giftPrice: number })
export type ImGift = Read<typeof imGift>

export const giftAccount = record({
  grade: number,
  expNum: number,
  nextExpNum: number,
  /** Diamonds */
  integralBalance: number,
})
export type GiftAccount = Read<typeof giftAccount>

export const roomManager = record({ manageId: id, username: name, avatar: text })
export type RoomManager = Read<typeof roomManager>

export const followedAnchor = record({ followUid: id, name })
export type FollowedAnchor = Read<typeof followedAnchor>

export const userPage = record({ content: list(easyUser), totalElements: number })

/** A room that was handed on, as a message of format 60 holds it */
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
export type LiveShareContent = Read<typeof liveShareContent>

/** With it the signed-in user enters the room engine. */
export const engineAccount = record({ uid: id, userSig: text, username: name, userImg: text })
export type EngineAccount = Read<typeof engineAccount>

/** What the packets of a room carry, by the names of `ACTION` */
export const audienceNews = json(record({
  roomId: id,
  /** The name as the room shows it, and the account's */
  username: name,
  name,
  grade: number,
  isSuperUser: flag,
  userInfoList: list(record({ uid: id, avatar: text })),
  /** How many have watched, and how many do */
  userSeeTotal: number,
  total: number,
}))
export type AudienceNews = Read<typeof audienceNews>
export const managerNews = json(record({ roomId: maybe(id), flag }))
export const likeNews = json(record({ roomId: maybe(id), giveNum: number }))
export const giftNews = json(record({ roomId: id, username: name, giftNum: number, giftId: id, avatar: text, grade: number }))
export type GiftNews = Read<typeof giftNews>
export const welcomeNews = json(record({
  roomId: maybe(id),
  isManage: flag,
  isFollow: oneOf([0, 1], 1),
  /** Sent only to somebody who returns to the room: the packet with these figures goes out for new viewers only. */
  userSeeTotal: maybe(number),
  total: maybe(number),
  userInfoList: list(record({ uid: id, avatar: text })),
}))
export type WelcomeNews = Read<typeof welcomeNews>
