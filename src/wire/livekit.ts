import type { CallMemberMap } from './webrtc'
import type { Infer, Schema } from '@/common/schema'
import { anyRecord, flag, longText, name, number, record, text } from '@/common/schema'

export const meetingRoomInfo = record({
  /** User id of the meeting's host */
  uid: number,
  name,
  title: name,
  description: longText,
  /** The meeting number, by which users join */
  tag: text,
  /** Whether the host has muted all attendees */
  muted: flag,
  /** When a scheduled meeting starts, such as "2024年05月06日 10:30"; empty for an instant meeting */
  dueTime: text,
  /** The names of all users invited to the meeting so far, by user id */
  member: anyRecord as Schema<CallMemberMap>,
  createAt: number,
})
export type MeetingRoomInfo = Infer<typeof meetingRoomInfo>

export interface MeetingSchedule {
  title: string
  description: string
  dueTime: string
}

export interface MeetingInvitation {
  roomTag: string
  member: CallMemberMap
}
