import type { Infer } from '@/common/schema'
import { flag, id, key, list, longText, name, number, oneOf, optional, record, text } from '@/common/schema'

/**
 * The room engine manages the members, seats, permissions and chat of live rooms. The app sends requests over HTTP and
 * receives events over a WebSocket, whose heartbeats also keep the user in the room.
 */
export const LIVE_ROOM_TIMEOUT_MS = 90_000
export const LIVE_ROOM_HEARTBEAT_MS = 28_000
/** For how long a manager bans a user from the chat, in seconds */
export const CHAT_BAN_S = 7200

export const seat = record({
  index: number,
  userId: id,
  userName: name,
  isSuper: flag,
  /** Muted by the anchor or a manager; the user can't unmute. */
  isBanned: flag,
  /** Muted by the user */
  isMuted: flag,
})
export type Seat = Infer<typeof seat>

/** The anchor's seat is first. `number` is the version of the list; ignore older ones. */
const seatList = record({ number, seats: list(seat) })
export type SeatList = Infer<typeof seatList>

export const seatRequest = record({
  requestId: key,
  /** 4: applies for a seat; 5: is invited to take one */
  requestAction: oneOf([4, 5], 4),
  /** The user who sent the request */
  userId: id,
  userName: name,
})
export type SeatRequest = Infer<typeof seatRequest>

export const roomEntrance = record({
  ...seatList.entries,
  /** The total and the current number of viewers, for users who don't get them in a packet */
  userSeeTotal: number,
  total: number,
  userInfoList: list(record({ uid: id })),
  /** The user's own applications and invitations; for managers, all applications */
  requests: list(seatRequest),
  /** Access to the media server of a large room, with the permissions of the user's seat */
  ticket: text,
  /** URL of a video shown instead of the anchor's camera */
  film: text,
})
export type RoomEntrance = Infer<typeof roomEntrance>

export const guestPage = record({
  nextSequence: number,
  userInfoList: list(record({ userId: id, userName: name })),
})
export type GuestPage = Infer<typeof guestPage>

/** The types of room messages. The engine itself adds the sender and checks the permissions. */
export const ROOM_MESSAGE_TYPE = { chat: 100, danmaku: 500, microphoneOff: 300, microphoneOn: 310, forbid: 302, direction: 400 } as const

export const liveGroupMessage = record({
  roomId: text,
  type: number,
  content: text,
  name,
  id: optional(id),
  isSuper: flag,
  grade: number,
  gradeIndex: number,
  /** The sender of a danmaku comment: 1 anchor, 2 manager, 3 and 4 members of the two platforms */
  symbol: optional(number),
  /** The user whose microphone is changed */
  receiveId: optional(id),
  /** The user banned from the chat, and for how many seconds */
  userID: optional(id),
  muteTime: optional(number),
})
export type LiveGroupMessage = Infer<typeof liveGroupMessage>

/** The message as others see it, with its number in the room's chat */
export const sentText = record({ number, text: longText })
export type SentText = Infer<typeof sentText>
/** Maximum lengths of chat messages and danmaku comments, and the minimum interval between the latter */
export const MAX_ROOM_MESSAGE_LENGTH = 200
export const MAX_DANMAKU_LENGTH = 10
export const DANMAKU_INTERVAL_MS = 10_000
export const BANNED_FROM_CHAT = 'you have been forbidden to speak'

/** Reports that the user enters, leaves or stays in a room. The connection identifies the user. */
export interface RoomPresenceMessage {
  /** 1 enters, 2 leaves, 3 heartbeat */
  type: 1 | 2 | 3
  data: { roomId: string, isHiding?: string, name?: string, grade?: number, avatar?: string, type?: 0 | 1, imGrade?: number, userName?: string }
}

export type LiveClientMessage = RoomPresenceMessage | { say: 'signal', roomId: number, to: number, signal: unknown }

export type LiveServerMessage = { roomId: number } & (
  | { hear: 'seats', list: SeatList, /** The user who has just left a seat */ left?: string }
  | { hear: 'request', request: SeatRequest }
  | { hear: 'withdrawn', requestId: string }
  | { hear: 'settled', requestId: string, result: 'accepted' | 'rejected' | 'cancelled', requestAction: 4 | 5, userId: number, userName: string }
  | { hear: 'offSeat' }
  | { hear: 'dismissed' }
  | { hear: 'kickedOut' }
  /** The user has entered from another device. */
  | { hear: 'elsewhere' }
  | { hear: 'text', from: number, number: number, text: string }
  | { hear: 'signal', from: number, signal: unknown }
  /** A user whose connection may have to be closed */
  | { hear: 'gone', id: number }
)
