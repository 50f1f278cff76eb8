import type { Stored } from './collection'
import type { ImRoomInfo } from '@/wire/live'
import { defineCollection } from './collection'

/** One broadcast of an anchor. The latest one is the anchor's room. */
export interface Broadcast extends Stored, Omit<ImRoomInfo, 'name' | 'avatar' | 'userSeeTotal'> {
  /** Password of the room, and the users who have entered it */
  password: string
  passed: number[]
  startTime: number
  /** 0 while on air */
  endTime: number
  /** A video that the server streams in place of a camera. Such a broadcast has no anchor whose device could fall silent. */
  film?: string
}

/** A user who has watched a broadcast */
export interface BroadcastViewer extends Stored {
  broadcast: number
  uid: number
  /** Diamonds that the user gave during the broadcast */
  diamonds: number
}

/** `uid` is a manager of the room of `anchor`. */
export interface Manager extends Stored {
  anchor: number
  uid: number
}

/** `anchor` has banned `uid` from the room. */
export interface RoomBan extends Stored {
  anchor: number
  uid: number
  /** The user that set the ban, and its time */
  by?: number
  time?: number
}

/** The password for the user's next room. Its id is the user's id. */
export interface RoomPassword extends Stored {
  password: string
}

/** A super user has banned this anchor from broadcasting; -1: for ever. */
export interface BroadcastingBan extends Stored {
  until: number
}

export const broadcasts = defineCollection<Broadcast>('broadcasts')
export const broadcastsOf = broadcasts.index(broadcast => broadcast.uid)
const onAir = broadcasts.index(({ endTime }) => !endTime)
export const broadcastsOnAir = () => onAir(true)
export const currentBroadcastOf = (anchor: number) => broadcastsOf(anchor).find(({ endTime }) => !endTime)

export const lastBroadcastOf = (anchor: number) => broadcastsOf(anchor).sort((one, other) => one.id - other.id).at(-1)

/** The viewers whom the anchor last chose for a private room */
export const lastChosenViewersOf = (anchor: number) => broadcastsOf(anchor).filter(({ uidList }) => uidList.length).sort((one, other) => one.id - other.id).at(-1)?.uidList

export const broadcastViewers = defineCollection<BroadcastViewer>('liveVisits')
export const broadcastViewersOf = broadcastViewers.index(viewer => viewer.broadcast)
const visited = broadcastViewers.index(({ broadcast, uid }) => `${broadcast} ${uid}`)
export const findBroadcastViewer = (broadcast: number, uid: number) => visited(`${broadcast} ${uid}`).at(0)

export const roomManagers = defineCollection<Manager>('liveManagers')
export const roomManagersOf = roomManagers.index(manager => manager.anchor)
export const findRoomManager = (anchor: number, uid: number) => roomManagersOf(anchor).find(manager => manager.uid === uid)

export const roomBans = defineCollection<RoomBan>('liveShutOuts')
export const roomBansOf = roomBans.index(({ anchor }) => anchor)
export const findRoomBan = (anchor: number, uid: number) => roomBansOf(anchor).find(one => one.uid === uid)

export const roomPasswords = defineCollection<RoomPassword>('livePasswords')
export const broadcastingBans = defineCollection<BroadcastingBan>('liveOffAir')
