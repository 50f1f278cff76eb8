import type { Read } from '@/common/read'
import { flag, id, key, list, longText, maybe, name, number, oneOf, record, text } from '@/common/read'

/**
 * The room engine keeps who is in a room, who sits on its seats, who may do what, and its chat. An app asks it by
 * requests, and hears from it by one line, which is also the app's presence: whoever is silent for too long has gone.
 */
export const ROOM_SILENCE_MS = 90_000
export const ROOM_BEAT_MS = 28_000
/** How long a manager silences somebody, in seconds */
export const FORBIDDEN_S = 7200

export const seat = record({
  index: number,
  userId: id,
  userName: name,
  isSuper: flag,
  /** Anchor or managers have closed the microphone: only they open it. */
  isBanned: flag,
  /** The person on the seat has closed the microphone. */
  isMuted: flag,
})
export type Seat = Read<typeof seat>

/** The anchor's seat comes first. Of two lists the one with the higher number holds. */
const seatList = record({ number, seats: list(seat) })
export type SeatList = Read<typeof seatList>

export const seatRequest = record({
  requestId: key,
  /** 4: asks for a seat; 5: is asked to take one */
  requestAction: oneOf([4, 5], 4),
  /** Who asks */
  userId: id,
  userName: name,
})
export type SeatRequest = Read<typeof seatRequest>

export const roomEntrance = record({
  ...seatList.entries,
  /** How many have watched and do, for who hears of it by no packet */
  userSeeTotal: number,
  total: number,
  userInfoList: list(record({ uid: id })),
  /** What the user has asked, what he is asked, and for who keeps order all applications */
  requests: list(seatRequest),
  /** Lets in to the media server of a large room, as far as the user's seat goes */
  ticket: text,
  /** A film that is shown in the place of an anchor's camera */
  film: text,
})
export type RoomEntrance = Read<typeof roomEntrance>

export const guestPage = record({
  nextSequence: number,
  userInfoList: list(record({ userId: id, userName: name })),
})
export type GuestPage = Read<typeof guestPage>

/** What the members of a room write to each other, as JSON text. Who it is from and what that one may do the engine knows itself. */
export const SAYS = { chat: 100, danmaku: 500, microphoneOff: 300, microphoneOn: 310, forbid: 302, direction: 400 } as const

export const liveGroupMessage = record({
  roomId: text,
  type: number,
  content: text,
  name,
  id: maybe(id),
  isSuper: flag,
  grade: number,
  gradeIndex: number,
  /** Of a danmaku: 1 the anchor, 2 a manager, 3 and 4 members of the two platforms */
  symbol: maybe(number),
  /** Whose microphone */
  receiveId: maybe(id),
  /** Who is silenced, and for how many seconds */
  userID: maybe(id),
  muteTime: maybe(number),
})
export type LiveGroupMessage = Read<typeof liveGroupMessage>

/** What was written, as the others read it, and its place among the lines of the room */
export const sentText = record({ number, text: longText })
export type SentText = Read<typeof sentText>
/** How long a line of the chat may be, a danmaku, and the pause between two of these */
export const LONGEST_LINE = 200
export const LONGEST_DANMAKU = 10
export const DANMAKU_MS = 10_000
export const FORBIDDEN_TO_SPEAK = 'you have been forbidden to speak'

/** The presence of a user in a room. Who it is the line knows. */
export interface RoomPresenceMessage {
  /** 1 comes in, 2 goes, 3 is still there */
  type: 1 | 2 | 3
  data: { roomId: string, isHiding?: string, name?: string, grade?: number, avatar?: string, type?: 0 | 1, imGrade?: number, userName?: string }
}

export type EngineSaid = RoomPresenceMessage | { say: 'signal', roomId: number, to: number, signal: unknown }

export type EngineHeard = { roomId: number } & (
  | { hear: 'seats', list: SeatList, /** Who has just left one */ left?: string }
  | { hear: 'request', request: SeatRequest }
  | { hear: 'withdrawn', requestId: string }
  | { hear: 'settled', requestId: string, result: 'accepted' | 'rejected' | 'cancelled', requestAction: 4 | 5, userId: number, userName: string }
  | { hear: 'offSeat' }
  | { hear: 'dismissed' }
  | { hear: 'kickedOut' }
  /** Another device of the user is in the room now. */
  | { hear: 'elsewhere' }
  | { hear: 'text', from: number, number: number, text: string }
  | { hear: 'signal', from: number, signal: unknown }
  /** Somebody whose line may have to end */
  | { hear: 'gone', id: number }
)
