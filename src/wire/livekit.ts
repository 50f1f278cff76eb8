import type { CallMemberMap } from './webrtc'
import type { Infer, Schema } from '@/common/schema'
import { anyRecord, flag, longText, name, number, record, text } from '@/common/schema'

export const meetingRoomInfo = record({
  /** The host */
  uid: number,
  name,
  title: name,
  description: longText,
  /** The meeting number */
  tag: text,
  /** Whether the host has muted everyone */
  muted: flag,
  /** The scheduled time, such as "2024年05月06日 10:30"; empty for an instant meeting */
  dueTime: text,
  /** Everyone invited so far */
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
