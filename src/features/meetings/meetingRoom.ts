import type { OwnMedia } from '@/features/media/ownMedia'
import type { DeviceState } from '@/features/media/peer'
import type { DisplayableVideo } from '@/features/media/picture'
import type { MeetingEvent } from '@/wire/meetingMessages'

/** Another person in the meeting. `state` is reactive and changes in place. */
export interface MeetingParticipant {
  readonly id: number
  readonly name: string
  readonly state: Readonly<{
    sound?: MediaStreamTrack
    /** The shared screen while there is one, otherwise the camera */
    picture?: DisplayableVideo
    devices?: DeviceState
  }>
}

export const JOINED_ELSEWHERE_TEXT = '已经在其他设备加入'

export interface MeetingRoomListener {
  /** Also called for people who are in the room already */
  joined: (person: MeetingParticipant) => void
  left: (id: number) => void
  event: (event: MeetingEvent) => void
  metadata: (text: string) => void
  /** The connection is interrupted and reconnects by itself (`true`), or is restored (`false`). */
  reconnecting: (isReconnecting: boolean) => void
  /** The connection was lost after the user had joined. */
  lost: () => void
  /** The user has joined on another device. */
  joinedElsewhere: () => void
}

export interface MeetingRoom {
  leave: () => void
}

/**
 * Enters a meeting's room, either by a media server or with direct connections. Resolves once the user is in it; from
 * then on the user's devices are published.
 */
export type EnterMeetingRoom = (entry: { token: string, me: number, own: OwnMedia }, listener: MeetingRoomListener) => Promise<MeetingRoom>
