import { formatTime } from './time/time'

/** An invitation to a meeting, as it is told in chats */
export interface MeetingCard {
  title: string
  number: string
  /** "yyyy-mm-dd hh:MM" */
  time: string
}

const NUMBER = ', 会议号: '
const TIME = ', 时间: '

/** The text of an invitation; `start` in milliseconds. */
export const writeMeeting = (title: string, number: string, start: number): string =>
  title + NUMBER + number + TIME + formatTime(start, 'yyyy-mm-dd hh:MM')

/** Reads an invitation from its end: titles hold commas too. */
export function readMeeting(text: string): MeetingCard {
  const number = text.lastIndexOf(NUMBER)
  if (number < 0)
    return { title: text, number: '', time: '' }
  const [tag, time = ''] = text.slice(number + NUMBER.length).split(TIME)
  return { title: text.slice(0, number), number: tag.trim(), time: time.trim() }
}
