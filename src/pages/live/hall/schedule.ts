import type { ForeshowCard, ImRoomForeshow } from '@/wire/liveHall'
import { formatTime } from '@/common/time/time'
import { convertRepeatTime } from '@/common/time/weekdays'

/** When a broadcast comes: "每周 一三20:30", "20:30" */
export function scheduleOf({ openRoomTime, repeatTime }: Pick<ImRoomForeshow, 'openRoomTime' | 'repeatTime'>): string {
  const days = convertRepeatTime(repeatTime)
  return `${days && `每周 ${days}`}${formatTime(openRoomTime, 'hh:MM')}`
}

/** As it stands in a chat, with its times written out */
export const cardOf = (foreshow: ImRoomForeshow): ForeshowCard & ImRoomForeshow => ({
  ...foreshow,
  openRoomTime: formatTime(foreshow.openRoomTime, 'hh:MM'),
  expirationTime: formatTime(foreshow.expirationTime, 'yyyy-mm-dd'),
  repeatTime: convertRepeatTime(foreshow.repeatTime),
})
