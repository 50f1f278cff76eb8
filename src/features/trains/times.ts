import type { ChosenTrain } from '@/wire/trains'
import { chinaDay } from '@/common/time/china'
import { addDays, dayLabel, monthDay, nearDay } from '@/common/time/days'
import { serverNow } from '@/common/time/serverTime'
import { DAY_MS, readMoment, twoDigits } from '@/common/time/time'
import { SALE_DAYS } from '@/wire/trainRules'

/** Days and times as travellers read them. The railway's own clock says which day it is. */

export const today = (): string => chinaDay(serverNow())
export const lastDayFrom = (day: string): string => addDays(day, SALE_DAYS - 1)

/** "2027-01-02 05:30:00" holds both. */
export const dayPart = (time: string): string => time.slice(0, 10)
export const clockPart = (time: string): string => time.slice(11, 16)

/** "今天", "明天", or the weekday */
export const labelOf = (day: string): string => dayLabel(day, today())
/** "今天", "明天", or nothing */
export const nearLabel = (day: string): string => nearDay(day, today())
/** "01月02日 明天" */
export const titleOf = (day: string): string => `${monthDay(day)} ${labelOf(day)}`

/** "05:30" reads "05时30分", "00:45" reads "45分". */
export function runText(runTime: string): string {
  const [hours = '', minutes = ''] = runTime.split(':')
  return Number(hours) ? `${hours}时${minutes}分` : `${minutes}分`
}

/** How long a journey takes: "1天5分" */
export function journeyText(from: string, to: string): string {
  const minutes = Math.max(0, Math.floor((readMoment(to) - readMoment(from)) / 60_000)) || 0
  const parts = [[Math.floor(minutes / (DAY_MS / 60_000)), '天'], [Math.floor(minutes / 60) % 24, '时'], [minutes % 60, '分']] as const
  return parts.filter(([value]) => value).map(([value, unit]) => `${value}${unit}`).join('')
}

/** "09分58秒" of the time that is left */
export function leftText(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${twoDigits(Math.floor(seconds / 60) % 60)}分${twoDigits(seconds % 60)}秒`
}

/** How many tickets are left, as one reads it at a glance */
export function leftTickets(left: number): string {
  if (left <= 0)
    return '无'
  return left > 20 ? '有票' : `${left}张`
}

/** A train of a list, as `RideCard` draws it */
export const rideOf = ({ fromTime, fromStation, toTime, toStation, runTime, trainCode, arrive_days }: Pick<ChosenTrain, 'fromTime' | 'fromStation' | 'toTime' | 'toStation' | 'runTime' | 'trainCode' | 'arrive_days'>) =>
  ({ fromTime, fromStation, toTime, toStation, run: runText(runTime), code: trainCode, days: arrive_days })
