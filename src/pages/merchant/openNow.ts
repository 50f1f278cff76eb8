import type { StoreRecord } from '@/wire/merchant'

const minutes = (text: string) => {
  const [hour, minute] = text.split(':').map(Number)
  return hour * 60 + minute
}

/** Whether a shop is open at this minute. One whose day ends before it begins never says so. */
export function openNow({ openHoursStart, openHoursEnd }: Pick<StoreRecord, 'openHoursStart' | 'openHoursEnd'>, now = new Date()): boolean {
  const time = now.getHours() * 60 + now.getMinutes() + (now.getSeconds() + now.getMilliseconds() / 1000) / 60
  return time > minutes(openHoursStart) && time < minutes(openHoursEnd)
}
