import type { OwnMedia } from '@/features/media/ownMedia'
import type { Devices } from '@/features/media/peer'
import type { Picture } from '@/features/media/picture'

/** Somebody on a seat, as far as sound and picture have come. Changes in place. */
export type Heard = Readonly<{
  sound?: MediaStreamTrack
  picture?: Picture
  devices?: Devices
  link: 'joining' | 'connected' | 'broken' | 'gone'
}>

export interface MediaOptions {
  roomId: number
  me: number
  /** Sent to everybody while the user sits, and to nobody otherwise */
  own: OwnMedia
  hasPicture: boolean
  ticket: string
  /** A new ticket, for what the user may do by now */
  renewTicket: () => Promise<string>
  signal: (to: number, signal: unknown) => void
}

/**
 * What is seen and heard in a room, whatever stands behind it: lines from device to device, a media server, or a film.
 * Only people on seats send, everybody receives.
 */
export interface RoomMedia {
  /** Those who are seen and heard, by their ids */
  readonly heard: ReadonlyMap<number, Heard>
  /** Who sits by now, the anchor first */
  seat: (userIds: number[]) => void
  take: (from: number, signal: unknown) => void
  gone: (userId: number) => void
  close: () => void
}

export type OpenMedia = (options: MediaOptions) => RoomMedia
