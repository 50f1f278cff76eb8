import type { Signal } from './signal'

/** An event in a meeting, sent to all participants */
export interface MeetingEvent {
  /** The user who caused it */
  fromUid: number
  action: 'MESSAGE' | 'REJECT' | 'INVITE' | 'REMOVE' | 'FINISH' | 'AUDIO_ON' | 'AUDIO_OFF' | 'CAMERA_ON' | 'CAMERA_OFF'
  /** A chat message, or the names of invited users by id */
  content?: string
}

/**
 * Messages between the app and the local server for meetings without a media server. Participants' devices connect
 * directly, and the server manages who takes part and forwards their signals.
 */
export type MeetingClientMessage
  = | { say: 'enter', token: string }
    | { say: 'signal', to: number, signal: Signal }
    | { say: 'beat' }

export type MeetingServerMessage
  /** The current participants, who then send their connection offers */
  = | { hear: 'entered', people: { id: number, name: string }[] }
    | { hear: 'joined', id: number, name: string }
    | { hear: 'left', id: number }
    | { hear: 'signal', from: number, signal: Signal }
    | { hear: 'news', news: MeetingEvent }
    | { hear: 'metadata', metadata: string }
    | { hear: 'beat' }

/** Close code when the user has joined from another device */
export const JOINED_ELSEWHERE = 4001

/** Interval of heartbeats, and the silence after which the other side counts as gone */
export const MEETING_HEARTBEAT_MS = 4000
export const MEETING_TIMEOUT_MS = 15_000
