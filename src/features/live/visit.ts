import type { Emitter } from 'mitt'
import type { LiveDevices } from './devices'
import type { RoomMoments, RoomState } from './room'

export type Moments = { [Name in keyof RoomMoments]: RoomMoments[Name] }

/** One stay in a room, as its parts share it */
export interface Visit {
  readonly id: number
  readonly me: { id: number, name: string }
  readonly isAnchor: boolean
  readonly state: { -readonly [Name in keyof RoomState]: RoomState[Name] }
  readonly devices: LiveDevices
  readonly moments: Emitter<Moments>
  /** What runs as long as the stay */
  every: (ms: number, work: () => unknown) => void
  after: (ms: number, work: () => unknown) => void
  /** Whatever goes on after a wait asks first whether the user is still here. */
  isOpen: () => boolean
}
