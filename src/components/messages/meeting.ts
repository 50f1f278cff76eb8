export interface Meeting {
  title: string
  number: string
  /** "yyyy-mm-dd hh:MM" */
  time: string
}

const NUMBER = ', 会议号: '
const TIME = ', 时间: '

/** Reads an invitation from its end: titles hold commas too. */
export function readMeeting(text: string): Meeting {
  const number = text.lastIndexOf(NUMBER)
  if (number < 0)
    return { title: text, number: '', time: '' }
  const [tag, time = ''] = text.slice(number + NUMBER.length).split(TIME)
  return { title: text.slice(0, number), number: tag.trim(), time: time.trim() }
}
