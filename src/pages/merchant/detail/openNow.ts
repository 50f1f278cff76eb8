import type { StoreRecord } from '@/wire/merchants'
import { chinaTime } from '@/common/time/china'
import { serverNow } from '@/common/time/serverTime'

const TIME_OF_DAY = 'yyyy-MM-dd '.length

/** Whether a shop is open now, by its own clock on the wall. One whose day ends before it begins never says so. */
export function openNow({ openHoursStart, openHoursEnd }: Pick<StoreRecord, 'openHoursStart' | 'openHoursEnd'>): boolean {
  const time = chinaTime(serverNow()).slice(TIME_OF_DAY)
  return time > `${openHoursStart}:00` && time < `${openHoursEnd}:00`
}
