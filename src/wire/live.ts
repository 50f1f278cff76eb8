import type { Infer } from '@/common/schema'
import { flag, id, jsonText, list, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'
import { easyUser } from './user'

/** The types of live rooms. A live room has the same id as the user who broadcasts in it, the anchor. */
export const ROOM_TYPE = { video: 0, voice: 1 } as const
export const ROOM_VISIBILITY = { everybody: 0, chosen: 1, password: 2 } as const
export const SCREEN_DIRECTION = { landscape: 0, portrait: 1 } as const
/** What viewers of a live room see: the picture of the anchor's camera, or the anchor's screen */
export const STREAM_SOURCE = { camera: 0, screen: 1 } as const
/** The number of seats in a live room of each type, including the anchor's */
export const SEAT_COUNT = { [ROOM_TYPE.video]: 7, [ROOM_TYPE.voice]: 9 } as const
export const MAX_ROOM_MANAGERS = 10
/**
 * Categories by which users filter the list of live rooms. `daily` are video rooms and `voice` voice rooms, both
 * without a password.
 */
export const ROOM_CATEGORY = { all: 0, daily: 1, voice: 2, password: 3, city: 4 } as const
/** How many diamonds a user gets for one point. Viewers pay for gifts to the anchor with diamonds. */
export const DIAMONDS_PER_POINT = 50
export const MAX_POINTS_FOR_DIAMONDS = 5000
/** Codes of the errors for entering a live room: the broadcast has ended, or the user isn't allowed in */
export const ROOM_OVER = 500
export const BANNED_FROM_ROOM = 600

const direction = oneOfOrDefault([0, 1], SCREEN_DIRECTION.portrait)
const roomType = oneOfOrDefault([0, 1], ROOM_TYPE.video)
const roomVisibility = oneOfOrDefault([0, 1, 2], ROOM_VISIBILITY.everybody)

/** Settings of a live room that the anchor's app sends as JSON in `extend`, for viewers who enter later */
export const roomExtend = record({
  direction,
  streamType: oneOfOrDefault([0, 1], STREAM_SOURCE.camera),
  /** The id of the live room's chat */
  imInfo: text,
  /** Whether the anchor has turned off their own microphone */
  isBanMute: flag,
})
export type RoomExtend = Infer<typeof roomExtend>

export const imRoomInfo = record({
  /** The anchor's user id, which is also the id of the room */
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
  viewAuthority: roomVisibility,
  uidList: list(id),
  type: roomType,
  maxSeatCount: number,
  extend: text,
  version: number,
  /**
   * Identifies this broadcast. Each gift includes it, so that none is charged for a later broadcast of the same anchor.
   */
  roomCode: text,
  /** The number of likes that the broadcast has received so far */
  giveNum: number,
  /** How many users have watched the broadcast so far, including those who have left */
  userSeeTotal: number,
})
export type ImRoomInfo = Infer<typeof imRoomInfo>

/** What an anchor's app sends to start a broadcast. Unlike in the server's responses, `type` is a string. */
export type NewRoom = Omit<ImRoomInfo, 'roomCode' | 'giveNum' | 'userSeeTotal' | 'type' | 'uid' | 'pname' | 'cityName' | 'adName'>
  & Partial<Pick<ImRoomInfo, 'pname' | 'cityName' | 'adName'>> & { type: '0' | '1' }

export const roomPage = record({ content: list(imRoomInfo), totalElements: number })

export const roomEntryCheck = record({
  /** Whether the anchor is broadcasting now */
  flag,
  isSuperUser: flag,
  type: roomType,
  viewAuthority: roomVisibility,
  /**
   * Whether the user can enter without being asked for a password: the room has none, or the user has entered it before
   */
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

/** A viewer in the audience list of a live room */
export const imUserInfo = record({
  uid: id,
  name,
  avatar: text,
  grade: number,
  /** How many diamonds the viewer has spent on gifts in this broadcast */
  userGiftNum: number,
  isSuperUser: flag,
  isManage: flag,
})
export type ImUserInfo = Infer<typeof imUserInfo>

export const audiencePage = record({
  total: number,
  userInfoList: list(imUserInfo),
  /** The signed-in user's own entry; `index` is its place in the audience list, starting at 1. */
  imMeInfo: optional(record({ ...imUserInfo.entries, index: number })),
})
export type AudiencePage = Infer<typeof audiencePage>

/** What a live room shows about one of its users */
export const roomUserCard = record({
  userName: name,
  /** 0: the signed-in user follows this user, 1: doesn't follow. */
  isFollow: oneOfOrDefault([0, 1], 1),
  isSuperUser: flag,
  isManage: flag,
  isVip: flag,
  /** Where the user is a member: "kvt" is the sister platform, "qvpl" the partner platform; empty without a membership */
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
  /** The number of diamonds that the user can still spend on gifts */
  integralBalance: number,
})
export type GiftAccount = Infer<typeof giftAccount>

export const roomManager = record({ manageId: id, username: name, avatar: text })
export type RoomManager = Infer<typeof roomManager>

export const followedAnchor = record({ followUid: id, name })
export type FollowedAnchor = Infer<typeof followedAnchor>

export const userPage = record({ content: list(easyUser), totalElements: number })

/** The content of a chat message that shares a live room */
export const liveShareContent = record({
  id,
  name,
  title: name,
  userIcon: text,
  imageUrl: text,
  audience: number,
  type: roomType,
  viewAuthority: roomVisibility,
})
export type LiveShareContent = Infer<typeof liveShareContent>

/** The account with which the app signs in to the room engine, the server for live rooms */
export const engineAccount = record({ uid: id, userSig: text, username: name, userImg: text })
export type EngineAccount = Infer<typeof engineAccount>

/** The content of packets that report that a viewer has entered or left a live room */
export const audiencePacket = jsonText(record({
  roomId: id,
  /** The viewer's name as displayed in the live room, and the name of the account */
  username: name,
  name,
  grade: number,
  isSuperUser: flag,
  userInfoList: list(record({ uid: id, avatar: text })),
  /** How many users have watched the broadcast so far, and how many are watching now */
  userSeeTotal: number,
  total: number,
}))
export type AudiencePacket = Infer<typeof audiencePacket>
export const managerPacket = jsonText(record({ roomId: optional(id), flag }))
export const likePacket = jsonText(record({ roomId: optional(id), giveNum: number }))
export const giftPacket = jsonText(record({ roomId: id, username: name, giftNum: number, giftId: id, avatar: text, grade: number }))
export type GiftPacket = Infer<typeof giftPacket>
export const welcomePacket = jsonText(record({
  roomId: optional(id),
  isManage: flag,
  isFollow: oneOfOrDefault([0, 1], 1),
  /**
   * How many users have watched the broadcast so far, and how many are watching now; missing if the server sends these
   * numbers in another packet
   */
  userSeeTotal: optional(number),
  total: optional(number),
  userInfoList: list(record({ uid: id, avatar: text })),
}))
export type WelcomePacket = Infer<typeof welcomePacket>
