import type { Session } from '../world/sessions'
import type { SeatRequest } from '@/wire/roomEngine'
import { nextUniqueTime } from '../messaging/ids'
import { broadcastsOnAir, currentBroadcastOf } from '../world/live'

/** Somebody who is in a live room now, its anchor included */
export interface Participant {
  uid: number
  /** The session with which the user is in the room, on one device */
  session: Readonly<Session>
  isHidden: boolean
  /** When the device last sent something, by `performance.now()`, which `/dev/clock` can't move */
  lastSeenAt: number
}

export interface TakenSeat {
  uid: number
  isBanned: boolean
  isMuted: boolean
}

export interface PendingSeatRequest extends SeatRequest {
  /**
   * The user who is invited to a seat and may answer. Missing for an application, which the anchor or a manager
   * answers.
   */
  invited?: number
}

/** The part of a live room that is only in memory. The broadcast, its managers and its visitors are stored. */
export interface LiveRoomState {
  anchor: number
  roomCode: string
  /**
   * When the anchor's device last sent something. Until it does, this is when the state was created: at the start of
   * the broadcast, or after a restart of the server.
   */
  anchorLastSeenAt: number
  participants: Map<number, Participant>
  /** Super users who watch invisibly. Kept while they reconnect, so that they stay invisible. */
  hiddenUsers: Set<number>
  /** The taken seats by their index; the anchor has seat 0. */
  seats: Map<number, TakenSeat>
  requests: Map<string, PendingSeatRequest>
  /** Until when each user's chat is disabled */
  chatDisabledUntil: Map<number, number>
  /** Version of the seat list, so that the app can ignore older lists. Grows with every change, also over a restart. */
  seatsVersion: number
  /** When each user last sent a danmaku */
  lastDanmakuAt: Map<number, number>
}

const roomStates = new Map<number, LiveRoomState>()

/**
 * Returns the state of the anchor's current broadcast, and creates it when it's missing. Returns undefined when the
 * anchor isn't on air.
 */
export function findOrCreateRoomState(anchor: number): LiveRoomState | undefined {
  const broadcast = currentBroadcastOf(anchor)
  const existing = roomStates.get(anchor)
  if (!broadcast) {
    roomStates.delete(anchor)
    return undefined
  }
  if (existing?.roomCode === broadcast.roomCode)
    return existing
  const room: LiveRoomState = { anchor, roomCode: broadcast.roomCode, anchorLastSeenAt: performance.now(), participants: new Map(), hiddenUsers: new Set(), seats: new Map(), requests: new Map(), chatDisabledUntil: new Map(), seatsVersion: nextUniqueTime(), lastDanmakuAt: new Map() }
  roomStates.set(anchor, room)
  return room
}

export const allRoomStates = () => broadcastsOnAir().flatMap(({ uid }) => findOrCreateRoomState(uid) ?? [])
export const deleteRoomState = (anchor: number): void => void roomStates.delete(anchor)
export const isOnSeat = ({ seats }: LiveRoomState, uid: number) => [...seats.values()].some(seat => seat.uid === uid)
