import type { Stored } from './collection'
import { collection } from './collection'

export interface Meeting extends Stored {
  /** The number by which people join */
  tag: string
  uid: number
  title: string
  description: string
  dueTime: string
  isMuted: boolean
  hasEnded: boolean
  /** Who was invited so far */
  invited: number[]
  createtime: number
}

export const meetings = collection<Meeting>('meetings')
const byTag = meetings.index(meeting => meeting.tag)
export const findMeeting = (tag: string) => byTag(tag).at(0)

const DIGITS = 9

/** Short enough to be told on the telephone */
export function freeNumber(): string {
  const number = String(10 ** (DIGITS - 1) + Math.floor(Math.random() * 9 * 10 ** (DIGITS - 1)))
  return findMeeting(number) ? freeNumber() : number
}
