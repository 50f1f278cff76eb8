import type { Session } from '../world/sessions'
import type { SeatRequest } from '@/wire/roomEngine'
import { nextTime } from '../messaging/ids'
import { broadcastsOnAir, roomOf } from '../world/live'

/** Somebody who is in a room at the moment */
export interface Person {
  uid: number
  /** The device that he watches on */
  session: Readonly<Session>
  isHidden: boolean
  /** By a clock that nobody moves */
  heardAt: number
}

export interface TakenSeat {
  uid: number
  isBanned: boolean
  isMuted: boolean
}

export interface PendingRequest extends SeatRequest {
  /** Who may answer: the one who is invited, or nobody for an application, which anchor and managers answer */
  invited?: number
}

/** What a room on air holds for the moment. Its record, its managers and who was in it are kept by the world. */
export interface House {
  anchor: number
  /** Names the broadcast */
  code: string
  /** The anchor may have been away for a while, or the server. */
  anchorHeardAt: number
  people: Map<number, Person>
  /** Super users whom nobody sees; who comes back without a word on it comes back as before. */
  hidden: Set<number>
  /** By the seat's number; the anchor's is the first. */
  seats: Map<number, TakenSeat>
  requests: Map<string, PendingRequest>
  /** Who may not write, until when */
  forbidden: Map<number, number>
  /** Grows with each state of the seats, and over a restart */
  number: number
  /** Last danmaku of each */
  danmaku: Map<number, number>
}

const houses = new Map<number, House>()

/** The house of the room that is on air; one of an earlier broadcast has gone with it. */
export function houseOf(anchor: number): House | undefined {
  const broadcast = roomOf(anchor)
  const known = houses.get(anchor)
  if (!broadcast) {
    houses.delete(anchor)
    return undefined
  }
  if (known?.code === broadcast.roomCode)
    return known
  const house: House = { anchor, code: broadcast.roomCode, anchorHeardAt: performance.now(), people: new Map(), hidden: new Set(), seats: new Map(), requests: new Map(), forbidden: new Map(), number: nextTime(), danmaku: new Map() }
  houses.set(anchor, house)
  return house
}

export const allHouses = () => broadcastsOnAir().flatMap(({ uid }) => houseOf(uid) ?? [])
export const closeHouse = (anchor: number): void => void houses.delete(anchor)
export const isOnSeat = ({ seats }: House, uid: number) => [...seats.values()].some(seat => seat.uid === uid)
