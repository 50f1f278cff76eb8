import { readMoment } from './time'

/** Milliseconds of "2024年5月6日 10:30", as meetings write their due time; NaN of a text that is no date. */
export function get_time(text: string): number {
  return text ? readMoment(text.replace('年', '-').replace('月', '-').replace('日', ' ').trim().replace(/\s+/, ' ')) : Number.NaN
}
