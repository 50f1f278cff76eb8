import type { Stored } from './collection'
import { randomInt } from 'node:crypto'
import { defineCollection } from './collection'

export interface StoredMeeting extends Stored {
  /** The meeting number, which people enter to join */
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

export const meetings = defineCollection<StoredMeeting>('meetings')
const meetingsByNumber = meetings.index(meeting => meeting.tag)
export const findMeetingByNumber = (tag: string) => meetingsByNumber(tag).at(0)

const NUMBER_LENGTH = 9

/** Returns an unused meeting number, short enough to say on the telephone. */
export function createMeetingNumber(): string {
  const number = String(randomInt(10 ** (NUMBER_LENGTH - 1), 10 ** NUMBER_LENGTH))
  return findMeetingByNumber(number) ? createMeetingNumber() : number
}
