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
 * Parses the text of an invitation. Searches from the end, because the title may contain the same words. Any other text
 * becomes the title.
 */
export function parseMeetingCard(text: string): MeetingCard {
  const number = text.lastIndexOf(NUMBER)
  if (number < 0)
    return { title: text, number: '', time: '' }
  const [tag, time = ''] = text.slice(number + NUMBER.length).split(TIME)
  return { title: text.slice(0, number), number: tag.trim(), time: time.trim() }
}
