import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { checkInStreaks, taskViews, taskViewsOf, taskViewsOnDevice } from '../world/rewards'

const MAX_TASKS_PER_DEVICE = 5
/** Applies whatever device ids the app sends: they are easy to invent. */
const MAX_TASKS_PER_USER = 15
/** The `maxTimes` of a day without a task */
const NO_TASK = 1
const POINTS_PER_TASK = '0.5'
/** Check-ins in a row that earn a train coupon; then the count starts again. */
const STREAK_DAYS = 7

const today = () => formatChinaDate(now())

export function adTaskProgressOf(uid: number, device: string): Pick<TaskProgress, 'maxTimes' | 'times' | 'flag'> {
  const times = taskViewsOnDevice(`${device} ${today()}`).filter(one => one.isCounted).length
  const own = taskViewsOf(uid).filter(({ day, isCounted }) => isCounted && day === today()).length
  return { maxTimes: own < MAX_TASKS_PER_USER ? MAX_TASKS_PER_DEVICE : Math.max(times, NO_TASK), times, flag: taskViewsOf(uid).at(-1)?.isCounted ?? false }
}

export function hasAdTaskLeft(uid: number, device: string): boolean {
  const { times, maxTimes } = adTaskProgressOf(uid, device)
  return maxTimes > NO_TASK && times < maxTimes
}

/** Records a watched advertisement. Returns the points earned, or undefined when the day's limit is reached. */
export function recordTaskAdView(uid: number, device: string): string | undefined {
  const isCounted = hasAdTaskLeft(uid, device)
  taskViews.add({ uid, device, day: today(), isCounted })
  return isCounted ? POINTS_PER_TASK : undefined
}

export function checkInInfoOf(uid: number, at = now()): SignInfo {
  const last = checkInStreaks.get(uid)
  const isSign = !!last && last.day >= formatChinaDate(at)
  const goesOn = isSign || (last?.day === formatChinaDate(at - DAY_MS) && last.count < STREAK_DAYS)
  return { isSign, count: goesOn ? last!.count : 0 }
}

/** Checks a user in for the day of `at`; returns whether that completes the seven days. */
export function checkIn(uid: number, at: number): boolean {
  const { isSign, count } = checkInInfoOf(uid, at)
  if (isSign)
    return false
  const day = { day: formatChinaDate(at), count: count + 1 }
  if (checkInStreaks.get(uid))
    checkInStreaks.change(uid, day)
  else
    checkInStreaks.add({ id: uid, ...day })
  return day.count === STREAK_DAYS
}
