import { formatDate } from './time/time'

/** A meeting invitation as sent in chats */
export interface MeetingCard {
  title: string
  number: string
  /** The start time, such as "2027-01-02 14:30" */
  time: string
}

const NUMBER = ', 会议号: '
const TIME = ', 时间: '

/** Creates the text of an invitation; `start` is in milliseconds. */
export const formatMeetingCard = (title: string, number: string, start: number): string =>
  title + NUMBER + number + TIME + formatDate(start, 'yyyy-mm-dd hh:MM')

/**
 * Parses the text of an invitation. Searches from the end, because the title may contain the same words. Returns
 * undefined if there is no meeting number.
 */
export function parseMeetingCard(text: string): MeetingCard | undefined {
  const start = text.lastIndexOf(NUMBER)
  const [number, time = ''] = text.slice(start + NUMBER.length).split(TIME)
  return start < 0 || !number.trim() ? undefined : { title: text.slice(0, start), number: number.trim(), time: time.trim() }
}
