import type { Stored } from './collection'
import { defineCollection } from './collection'

export interface Meeting extends Stored {
  /** The meeting number, with which people join */
  tag: string
  uid: number
  title: string
  description: string
  dueTime: string
  isMuted: boolean
  hasEnded: boolean
  /** Everybody invited so far */
  invited: number[]
  createtime: number
}

export const meetings = defineCollection<Meeting>('meetings')
const byTag = meetings.index(meeting => meeting.tag)
export const findMeeting = (tag: string) => byTag(tag).at(0)

const DIGITS = 9

/** Returns an unused meeting number, short enough to say on the telephone. */
export function createMeetingNumber(): string {
  const number = String(10 ** (DIGITS - 1) + Math.floor(Math.random() * 9 * 10 ** (DIGITS - 1)))
  return findMeeting(number) ? createMeetingNumber() : number
}
