import { formatChinaTime } from './china'
import { parseTimeOrNow } from './time'

/** Parses a time in China, such as "2024年5月6日 10:30"; returns NaN if invalid. */
export function get_time(text: string): number {
  return text ? parseTimeOrNow(text.replace('年', '-').replace('月', '-').replace('日', ' ').trim().replace(/\s+/, ' ')) : Number.NaN
}

/** Formats a time in China, such as "2024年05月06日 10:30"; `get_time` parses it. */
export function formatChineseDate(time: number): string {
  const [year, month, day, clock] = formatChinaTime(time).split(/[- ]/)
  return `${year}年${month}月${day}日 ${clock.slice(0, 5)}`
}
