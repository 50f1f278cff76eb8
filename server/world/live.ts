import type { Stored } from './collection'
import type { ImRoomInfo } from '@/wire/live'
import { collection } from './collection'

/** One broadcast of an anchor, from its beginning on. The newest of somebody is that one's room. */
export interface Broadcast extends Stored, Omit<ImRoomInfo, 'name' | 'avatar' | 'userSeeTotal'> {
  /** Opens a password room; those who have typed it needn't do so again. */
  password: string
  passed: number[]
  startTime: number
  /** 0 while it is on air */
  endTime: number
  /** The server plays it: a film in the place of a camera, and nobody who could fall silent. */
  film?: string
}

/** Somebody has been in a broadcast. */
export interface Visit extends Stored {
  broadcast: number
  uid: number
  /** Diamonds given in it */
  diamonds: number
}

/** `uid` manages the room of `anchor`. */
export interface Manager extends Stored {
  anchor: number
  uid: number
}

/** `anchor` doesn't want `uid` in the room. */
export interface ShutOut extends Stored {
  anchor: number
  uid: number
  /** Who has done it, and when */
  by?: number
  time?: number
}

/** The password for the next room of its user, whose id it has */
export interface RoomPassword extends Stored {
  password: string
}

/** Super users have taken this one off the air; -1 is for ever. */
export interface OffAir extends Stored {
  until: number
}

export const broadcasts = collection<Broadcast>('broadcasts')
export const broadcastsOf = broadcasts.index(broadcast => broadcast.uid)
const onAir = broadcasts.index(({ endTime }) => !endTime)
export const broadcastsOnAir = () => onAir(true)
/** The broadcast of this anchor that is on air */
export const roomOf = (anchor: number) => broadcastsOf(anchor).find(({ endTime }) => !endTime)

export const lastRoomOf = (anchor: number) => broadcastsOf(anchor).sort((one, other) => one.id - other.id).at(-1)

/** Whom an anchor chose for the last room that not everybody could see */
export const lastChoiceOf = (anchor: number) => broadcastsOf(anchor).filter(({ uidList }) => uidList.length).sort((one, other) => one.id - other.id).at(-1)?.uidList

export const visits = collection<Visit>('liveVisits')
export const visitsOf = visits.index(visit => visit.broadcast)
const visited = visits.index(({ broadcast, uid }) => `${broadcast} ${uid}`)
export const findVisit = (broadcast: number, uid: number) => visited(`${broadcast} ${uid}`).at(0)

export const managers = collection<Manager>('liveManagers')
export const managersOf = managers.index(manager => manager.anchor)
export const findManager = (anchor: number, uid: number) => managersOf(anchor).find(manager => manager.uid === uid)

export const shutOuts = collection<ShutOut>('liveShutOuts')
export const shutOutsOf = shutOuts.index(({ anchor }) => anchor)
export const findShutOut = (anchor: number, uid: number) => shutOutsOf(anchor).find(one => one.uid === uid)

export const roomPasswords = collection<RoomPassword>('livePasswords')
export const offAir = collection<OffAir>('liveOffAir')
