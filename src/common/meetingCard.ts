import { formatChinaTime } from './time/china'
import { formatDate } from './time/time'

/** A meeting invitation as sent in chats */
export interface MeetingCard {
  title: string
  number: string
  /** The start time in the time zone of this device, such as "2027-01-02 14:30" */
  time: string
}

const NUMBER = ', 会议号: '
const TIME = ', 时间: '

/** Creates the text of an invitation, which has the time in China; `start` is in milliseconds. */
export const formatMeetingCard = (title: string, number: string, start: number): string =>
  title + NUMBER + number + TIME + formatChinaTime(start).slice(0, 16)

/**
 * Parses the text of an invitation. Searches from the end, because the title may contain the same words. Returns
 * undefined if there is no meeting number.
 */
export function parseMeetingCard(text: string): MeetingCard | undefined {
  const start = text.lastIndexOf(NUMBER)
  const [number, time = ''] = text.slice(start + NUMBER.length).split(TIME).map(part => part.trim())
  return start < 0 || !number ? undefined : { title: text.slice(0, start), number, time: time && (formatDate(time, 'yyyy-mm-dd hh:MM') || time) }
}
