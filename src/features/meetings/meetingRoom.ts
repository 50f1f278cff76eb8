import type { DisplayableVideo } from '@/features/media/displayableVideo'
import type { OwnMedia } from '@/features/media/ownMedia'
import type { DeviceState } from '@/features/media/peer'
import type { MeetingEvent } from '@/wire/meetingMessages'

/**
 * Another person who has joined the meeting. `state` is reactive: the same object changes when tracks or devices
 * change.
 */
export interface MeetingParticipant {
  readonly id: number
  readonly name: string
  readonly state: Readonly<{
    sound?: MediaStreamTrack
    /** What to show of this person: the shared screen if there is one, otherwise the camera */
    picture?: DisplayableVideo
    devices?: DeviceState
  }>
}

export const JOINED_ELSEWHERE_TEXT = '已经在其他设备加入'

export interface MeetingRoomListener {
  /** Called when somebody joins, and once for everybody who had joined before the user */
  joined: (person: MeetingParticipant) => void
  left: (id: number) => void
  event: (event: MeetingEvent) => void
  metadata: (text: string) => void
  /**
   * Called with `true` when the connection is interrupted and reconnects by itself, and with `false` once it's restored
   */
  reconnecting: (isReconnecting: boolean) => void
  /** Called when the connection was lost after joining and doesn't reconnect by itself: the listener has to rejoin. */
  lost: () => void
  /** Called when the user has joined on another device, which ends this connection */
  joinedElsewhere: () => void
  /** Called when a media server has removed the user, so the app must not rejoin */
  removed: () => void
}

export interface MeetingRoom {
  leave: () => void
}

/**
 * Joins a meeting, on a media server or peer to peer. Resolves once the user has joined; from then on the user's
 * microphone and camera are published.
 */
export type JoinMeetingRoom = (entry: { token: string, me: number, own: OwnMedia }, listener: MeetingRoomListener) => Promise<MeetingRoom>
