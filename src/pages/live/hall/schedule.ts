import type { ForeshowCard, ImRoomForeshow } from '@/wire/liveHall'
import { formatDate } from '@/common/time/time'
import { convertRepeatTime } from '@/common/time/weekdays'

/** Formats when a broadcast takes place: "每周 一三20:30" or "20:30" */
export function formatSchedule({ openRoomTime, repeatTime }: Pick<ImRoomForeshow, 'openRoomTime' | 'repeatTime'>): string {
  const days = convertRepeatTime(repeatTime)
  return `${days && `每周 ${days}`}${formatDate(openRoomTime, 'hh:MM')}`
}

/** Returns the card that shares a scheduled broadcast in chats, with its times as text. */
export const createScheduledBroadcastShareCard = (foreshow: ImRoomForeshow): ForeshowCard & ImRoomForeshow => ({
  ...foreshow,
  openRoomTime: formatDate(foreshow.openRoomTime, 'hh:MM'),
  expirationTime: formatDate(foreshow.expirationTime, 'yyyy-mm-dd'),
  repeatTime: convertRepeatTime(foreshow.repeatTime),
})
