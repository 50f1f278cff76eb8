import { parseTimeOrNow } from './time'

/** Parses a date such as "2024年5月6日 10:30"; returns NaN if invalid. */
export function get_time(text: string): number {
  return text ? parseTimeOrNow(text.replace('年', '-').replace('月', '-').replace('日', ' ').trim().replace(/\s+/, ' ')) : Number.NaN
}
