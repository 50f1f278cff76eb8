import type { CallMemberMap } from './webrtc'

export interface MeetingRoomInfo {
  /** The host */
  uid: number
  name: string
  title: string
  description: string
  /** The meeting's number */
  tag: string
  /** The host has closed every microphone. */
  muted: boolean
  /** When it was booked for, as "2024年05月06日 10:30"; empty for a quick meeting */
  dueTime: string
  /** Who was invited so far */
  member: CallMemberMap
  createAt: number
}

export interface Booking {
  title: string
  description: string
  dueTime: string
}

export interface Invitation {
  roomTag: string
  member: CallMemberMap
}
