import type { Infer } from '@/common/schema'
import { flag, id, key, list, longText, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/**
 * The room engine is the server that manages the members, seats, permissions and chat of live rooms. The app sends
 * requests over HTTP and receives events over a WebSocket. There it also sends heartbeats: without one for
 * `LIVE_ROOM_TIMEOUT_MS`, the server removes the user from the room.
 */
export const LIVE_ROOM_TIMEOUT_MS = 90_000
export const LIVE_ROOM_HEARTBEAT_MS = 28_000
/** How long a user who was banned from a live room's chat can't write there, in seconds */
export const CHAT_BAN_S = 7200

export const seat = record({
  index: number,
  userId: id,
  userName: name,
  isSuper: flag,
  /** Whether the anchor or a manager has muted the user on this seat, who then can't unmute */
  isBanned: flag,
  /** Whether the user on this seat has turned off their own microphone */
  isMuted: flag,
})
export type Seat = Infer<typeof seat>

/**
 * The taken seats in a live room, the anchor's first. `number` is the version of the list; the app ignores older
 * versions.
 */
const seatList = record({ number, seats: list(seat) })
export type SeatList = Infer<typeof seatList>

/** What a seat request is: a viewer applies for a seat in the live room, or is invited to take one. */
export const SEAT_REQUEST = { application: 4, invitation: 5 } as const

export const seatRequest = record({
  requestId: key,
  /** One of `SEAT_REQUEST` */
  requestAction: oneOfOrDefault([SEAT_REQUEST.application, SEAT_REQUEST.invitation], SEAT_REQUEST.application),
  /** The user who sent the seat request: the applicant, or the anchor or manager who invites */
  userId: id,
  userName: name,
})
export type SeatRequest = Infer<typeof seatRequest>

export const roomEntrance = record({
  ...seatList.entries,
  /** How many users have watched the broadcast so far, and how many are watching now */
  userSeeTotal: number,
  total: number,
  userInfoList: list(record({ uid: id })),
  /**
   * Open seat requests that concern the user: own applications and received invitations; for the anchor and managers,
   * all applications
   */
  requests: list(seatRequest),
  /**
   * The token for the media server of a large live room, with the permissions of the user's seat; empty without a media
   * server
   */
  ticket: text,
  /** URL of a video that is played instead of the anchor's camera; empty for none */
  film: text,
})
export type RoomEntrance = Infer<typeof roomEntrance>

export const guestPage = record({
  nextSequence: number,
  userInfoList: list(record({ userId: id, userName: name })),
})
export type GuestPage = Infer<typeof guestPage>

/**
 * The types of messages in a live room. Besides chat and danmaku comments, they turn microphones off or on, ban a user
 * from the chat, or switch between landscape and portrait. The room engine checks whether the sender may do that.
 */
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
  /**
   * The badge in front of a danmaku comment. Its author is: 1 the anchor, 2 a manager, 3 a paying member of the sister
   * platform, 4 a paying member of the partner platform
   */
  symbol: optional(number),
  /** The user whose microphone is turned off or on */
  receiveId: optional(id),
  /** The user who is banned from the live room's chat, and for how many seconds */
  userID: optional(id),
  muteTime: optional(number),
})
export type LiveGroupMessage = Infer<typeof liveGroupMessage>

/** The response to sending a message in a live room: the message as others get it, and its number in the room's chat */
export const sentText = record({ number, text: longText })
export type SentText = Infer<typeof sentText>
/**
 * The limits for messages in a live room: lengths of chat messages and danmaku comments, and the minimum time between
 * two danmaku comments of a user
 */
export const MAX_ROOM_MESSAGE_LENGTH = 200
export const MAX_DANMAKU_LENGTH = 10
export const DANMAKU_INTERVAL_MS = 10_000
export const BANNED_FROM_CHAT = 'you have been forbidden to speak'

export const ROOM_PRESENCE = { entered: 1, left: 2, heartbeat: 3 } as const

/**
 * Reports to the server that the user enters, leaves or is still in a live room. The connection identifies the user.
 */
export interface RoomPresenceMessage {
  type: typeof ROOM_PRESENCE[keyof typeof ROOM_PRESENCE]
  data: { roomId: string, isHiding?: string, name?: string, grade?: number, avatar?: string, type?: 0 | 1, imGrade?: number, userName?: string }
}

export type LiveClientMessage = RoomPresenceMessage | { say: 'signal', roomId: number, to: number, signal: unknown }

export type LiveServerMessage = { roomId: number } & (
  | { hear: 'seats', list: SeatList, /** The name of the user who has just left a seat */ left?: string }
  | { hear: 'request', request: SeatRequest }
  | { hear: 'withdrawn', requestId: string }
  | { hear: 'settled', requestId: string, result: 'accepted' | 'rejected' | 'cancelled', requestAction: SeatRequest['requestAction'], userId: number, userName: string }
  | { hear: 'offSeat' }
  | { hear: 'dismissed' }
  | { hear: 'kickedOut' }
  /** The user has entered the live room from another device. */
  | { hear: 'elsewhere' }
  | { hear: 'text', from: number, number: number, text: string }
  | { hear: 'signal', from: number, signal: unknown }
  /** A user has left the live room. Devices that are directly connected with theirs close that connection. */
  | { hear: 'gone', id: number }
)
