import type { CallMemberMap } from './webrtc'
import type { Read, Reader } from '@/common/read'
import { anyRecord, flag, longText, name, number, record, text } from '@/common/read'

export const meetingRoomInfo = record({
  /** The host */
  uid: number,
  name,
  title: name,
  description: longText,
  /** The meeting's number */
  tag: text,
  /** The host has closed every microphone. */
  muted: flag,
  /** When it was booked for, as "2024年05月06日 10:30"; empty for a quick meeting */
  dueTime: text,
  /** Who was invited so far */
  member: anyRecord as Reader<CallMemberMap>,
  createAt: number,
})
export type MeetingRoomInfo = Read<typeof meetingRoomInfo>

export interface Booking {
  title: string
  description: string
  dueTime: string
}

export interface Invitation {
  roomTag: string
  member: CallMemberMap
}
