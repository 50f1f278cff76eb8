import type { Signal } from './signal'

/** What happened in a meeting, as its server tells those who are in the room */
export interface RoomNews {
  /** On whose behalf */
  fromUid: number
  action: 'MESSAGE' | 'REJECT' | 'INVITE' | 'REMOVE' | 'FINISH' | 'AUDIO_ON' | 'AUDIO_OFF' | 'CAMERA_ON' | 'CAMERA_OFF'
  /** A chat line, or the names of those who are invited by their ids */
  content?: string
}

/**
 * Where no media server stands, the devices of a meeting have lines to each other, and the local server is the room:
 * it lets in, tells who comes and goes, and carries what they say to each other before they hear each other.
 */
export type RoomSaid
  = | { say: 'enter', token: string }
    | { say: 'signal', to: number, signal: Signal }
    | { say: 'beat' }

export type RoomHeard
  /** The room as it is; whoever is there already speaks first. */
  = | { hear: 'entered', people: { id: number, name: string }[] }
    | { hear: 'joined', id: number, name: string }
    | { hear: 'left', id: number }
    | { hear: 'signal', from: number, signal: Signal }
    | { hear: 'news', news: RoomNews }
    | { hear: 'metadata', metadata: string }
    | { hear: 'beat' }

/** The line is closed with this code when another device of the user has taken the seat. */
export const SEAT_TAKEN = 4001

/** Each side says so often that it is there, and takes the other for gone after so much silence. */
export const BEAT_MS = 4000
export const SILENCE_MS = 15_000
