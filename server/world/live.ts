import type { Stored } from './collection'
import type { ImRoomInfo } from '@/wire/live'
import { defineCollection } from './collection'

/** One broadcast of an anchor. The latest one is the anchor's room. */
export interface Broadcast extends Stored, Omit<ImRoomInfo, 'name' | 'avatar' | 'userSeeTotal'> {
  /** The live room's password; `passed` has the ids of the users who have entered that password. */
  password: string
  passed: number[]
  startTime: number
  /** When the broadcast ended; 0 while it's on air */
  endTime: number
  /**
   * Path of a video that viewers see instead of a camera, in seeded rooms. There is no anchor's device, so its silence
   * doesn't end the broadcast.
   */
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
export interface StoredRoomManager extends Stored {
  anchor: number
  uid: number
}

/** `anchor` has banned `uid` from the room. */
export interface RoomBan extends Stored {
  anchor: number
  uid: number
  /** Who has banned the user (the anchor or a manager), and when */
  by?: number
  time?: number
}

/** The password that the user has chosen for the next live room. The id is the user's id. */
export interface RoomPassword extends Stored {
  password: string
}

/** Until when a super user has banned an anchor from broadcasting; -1: for ever. The id is the anchor's user id. */
export interface BroadcastingBan extends Stored {
  until: number
}

export const broadcasts = defineCollection<Broadcast>('broadcasts')
export const broadcastsOf = broadcasts.index(broadcast => broadcast.uid)
const broadcastsByOnAir = broadcasts.index(({ endTime }) => !endTime)
export const broadcastsOnAir = () => broadcastsByOnAir(true)
export const currentBroadcastOf = (anchor: number) => broadcastsOf(anchor).find(({ endTime }) => !endTime)

export const lastBroadcastOf = (anchor: number) => broadcastsOf(anchor).sort((one, other) => one.id - other.id).at(-1)

/** The viewers whom the anchor last chose for a private room */
export const lastChosenRoomViewersOf = (anchor: number) => broadcastsOf(anchor).filter(({ uidList }) => uidList.length).sort((one, other) => one.id - other.id).at(-1)?.uidList

export const broadcastViewers = defineCollection<BroadcastViewer>('liveVisits')
export const broadcastViewersOf = broadcastViewers.index(viewer => viewer.broadcast)
const viewersByBroadcastAndUser = broadcastViewers.index(({ broadcast, uid }) => `${broadcast} ${uid}`)
/** Returns the record of a user who is watching a broadcast or has watched it: it stays when the user leaves. */
export const findBroadcastViewer = (broadcast: number, uid: number) => viewersByBroadcastAndUser(`${broadcast} ${uid}`).at(0)

export const roomManagers = defineCollection<StoredRoomManager>('liveManagers')
export const roomManagersOf = roomManagers.index(manager => manager.anchor)
export const findRoomManager = (anchor: number, uid: number) => roomManagersOf(anchor).find(manager => manager.uid === uid)

export const roomBans = defineCollection<RoomBan>('liveShutOuts')
export const roomBansOf = roomBans.index(({ anchor }) => anchor)
export const findRoomBan = (anchor: number, uid: number) => roomBansOf(anchor).find(one => one.uid === uid)

export const roomPasswords = defineCollection<RoomPassword>('livePasswords')
export const broadcastingBans = defineCollection<BroadcastingBan>('liveOffAir')
