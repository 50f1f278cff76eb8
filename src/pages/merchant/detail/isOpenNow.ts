import type { StoreRecord } from '@/wire/merchants'
import { formatChinaTime } from '@/common/time/china'
import { serverNow } from '@/common/time/serverTime'

const DATE_LENGTH = 'yyyy-MM-dd '.length

/**
 * Whether a merchant is open now, in China's time. Opening hours that span midnight aren't supported and return false.
 */
export function isOpenNow({ openHoursStart, openHoursEnd }: Pick<StoreRecord, 'openHoursStart' | 'openHoursEnd'>): boolean {
  const time = formatChinaTime(serverNow()).slice(DATE_LENGTH)
  return time > `${openHoursStart}:00` && time < `${openHoursEnd}:00`
}
