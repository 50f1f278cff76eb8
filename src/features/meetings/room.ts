import type { OwnMedia } from '@/features/media/ownMedia'
import type { Devices } from '@/features/media/peer'
import type { Picture } from '@/features/media/picture'
import type { RoomNews } from '@/wire/meetingRoom'

/** Somebody else in the room. What is seen and heard of a person changes in place. */
export interface RoomPerson {
  readonly id: number
  readonly name: string
  readonly state: Readonly<{
    sound?: MediaStreamTrack
    /** The camera's, or the screen's while that is shared */
    picture?: Picture
    devices?: Devices
  }>
}

export const JOINED_ELSEWHERE = '已经在其他设备加入'

export interface RoomListener {
  /** Also for those who are there already */
  joined: (person: RoomPerson) => void
  left: (id: number) => void
  news: (news: RoomNews) => void
  metadata: (text: string) => void
  /** The room's client reconnects by itself (`true`), and has succeeded (`false`). */
  reconnecting: (isReconnecting: boolean) => void
  /** The connection to a room that the user was in has ended, and nobody here wanted that. */
  lost: () => void
  /** The user sits in the room on another device now. */
  taken: () => void
}

export interface Room {
  leave: () => void
}

/**
 * The room of a meeting, whatever stands behind it: a media server, or lines from device to device.
 * Resolves when the user is in it; from then on the own devices are heard and seen as they are.
 */
export type EnterRoom = (entry: { token: string, me: number, own: OwnMedia }, listener: RoomListener) => Promise<Room>
