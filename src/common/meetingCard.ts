import { formatTime } from './time/time'

/** A meeting invitation as sent in chats */
export interface MeetingCard {
  title: string
  number: string
  /** Such as "2027-01-02 14:30" */
  time: string
}

const NUMBER = ', 会议号: '
const TIME = ', 时间: '

/** Creates the text of an invitation; `start` is in milliseconds. */
export const formatMeetingCard = (title: string, number: string, start: number): string =>
  title + NUMBER + number + TIME + formatTime(start, 'yyyy-mm-dd hh:MM')

/** Parses an invitation from its end, because the title may contain commas. */
export function parseMeetingCard(text: string): MeetingCard {
  const number = text.lastIndexOf(NUMBER)
  if (number < 0)
    return { title: text, number: '', time: '' }
  const [tag, time = ''] = text.slice(number + NUMBER.length).split(TIME)
  return { title: text.slice(0, number), number: tag.trim(), time: time.trim() }
}
