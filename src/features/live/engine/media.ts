import type { DisplayableVideo } from '@/features/media/displayableVideo'
import type { OwnMedia } from '@/features/media/ownMedia'
import type { DeviceState } from '@/features/media/peer'

/** Sound and picture of a person on a seat, as far as they have arrived. Reactive: changes in place. */
export type RemoteMedia = Readonly<{
  sound?: MediaStreamTrack
  picture?: DisplayableVideo
  devices?: DeviceState
  link: 'joining' | 'connected' | 'broken' | 'gone'
}>

export interface MediaOptions {
  roomId: number
  me: number
  /** The user's own sound and picture, sent to everybody while the user is on a seat, otherwise to nobody */
  own: OwnMedia
  hasPicture: boolean
  ticket: string
  /** Fetches a new media server ticket that matches the user's current permissions. */
  renewTicket: () => Promise<string>
  signal: (to: number, signal: unknown) => void
}

/**
 * Sound and picture in a room, independent of how they are transmitted: directly between devices, by a media server, or
 * from a video file. Only people on seats send; everybody receives.
 */
export interface RoomMedia {
  /** The people who can be seen and heard, by user id */
  readonly participants: ReadonlyMap<number, RemoteMedia>
  /** Sets who is on a seat, the anchor first. */
  setSeated: (userIds: number[]) => void
  receiveSignal: (from: number, signal: unknown) => void
  removeUser: (userId: number) => void
  close: () => void
}

export type OpenRoomMedia = (options: MediaOptions) => RoomMedia
