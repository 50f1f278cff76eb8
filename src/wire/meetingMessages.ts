import type { Signal } from './signal'

/**
 * An event in a meeting, such as a chat message. The server sends it to all participants, or only to the one concerned.
 */
export interface MeetingEvent {
  /** The user who caused the event */
  fromUid: number
  action: 'MESSAGE' | 'REJECT' | 'INVITE' | 'REMOVE' | 'FINISH' | 'AUDIO_ON' | 'AUDIO_OFF' | 'CAMERA_ON' | 'CAMERA_OFF'
  /** The text of a chat message, or the names of newly invited users as JSON, by user id */
  content?: string
}

/**
 * Messages from the app to the local server in meetings without a media server. The participants' devices connect
 * directly; the server manages who takes part and forwards the devices' signals.
 */
export type MeetingClientMessage
  = | { say: 'enter', token: string }
    | { say: 'signal', to: number, signal: Signal }
    | { say: 'beat' }

export type MeetingServerMessage
  /** Answers `enter` with the participants who are already in the meeting. Their devices then offer connections. */
  = | { hear: 'entered', people: { id: number, name: string }[] }
    | { hear: 'joined', id: number, name: string }
    | { hear: 'left', id: number }
    | { hear: 'signal', from: number, signal: Signal }
    | { hear: 'news', news: MeetingEvent }
    | { hear: 'metadata', metadata: string }
    | { hear: 'beat' }

/** The code with which the server closes a meeting connection because the user has joined from another device */
export const JOINED_ELSEWHERE = 4001

/**
 * How often the app sends a heartbeat in a meeting, and after how much silence app and server consider the connection
 * lost
 */
export const MEETING_HEARTBEAT_MS = 4000
export const MEETING_TIMEOUT_MS = 15_000
