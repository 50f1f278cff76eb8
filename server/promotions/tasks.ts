import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { checkInStreaks, taskAdViews, taskAdViewsOf, taskAdViewsOnDevice } from '../world/rewards'

const MAX_TASKS_PER_DEVICE = 5
/**
 * Daily limit of rewarded advertisements for a user on all devices together. Otherwise, inventing device ids would
 * earn any number of points.
 */
const MAX_TASKS_PER_USER = 15
/** The value of `maxTimes` that tells the app that there is no task today */
const NO_TASK = 1
const POINTS_PER_TASK = '0.5'
/** Check-ins in a row that earn a train coupon; then the count starts again. */
const STREAK_DAYS = 7

const today = () => formatChinaDate(now())

export function adTaskProgressOf(uid: number, device: string): Pick<TaskProgress, 'maxTimes' | 'times' | 'flag'> {
  const times = taskAdViewsOnDevice(`${device} ${today()}`).filter(one => one.isCounted).length
  const countOfUser = taskAdViewsOf(uid).filter(({ day, isCounted }) => isCounted && day === today()).length
  return { maxTimes: countOfUser < MAX_TASKS_PER_USER ? MAX_TASKS_PER_DEVICE : Math.max(times, NO_TASK), times, flag: taskAdViewsOf(uid).at(-1)?.isCounted ?? false }
}

export function hasAdTaskLeft(uid: number, device: string): boolean {
  const { times, maxTimes } = adTaskProgressOf(uid, device)
  return maxTimes > NO_TASK && times < maxTimes
}

/**
 * Records an advertisement that was watched for the daily task. Returns the points to credit, or undefined when the
 * day's limit is reached.
 */
export function rewardTaskAdView(uid: number, device: string): string | undefined {
  const isCounted = hasAdTaskLeft(uid, device)
  taskAdViews.add({ uid, device, day: today(), isCounted })
  return isCounted ? POINTS_PER_TASK : undefined
}

export function checkInInfoOf(uid: number, at = now()): SignInfo {
  const last = checkInStreaks.get(uid)
  const isSign = !!last && last.day >= formatChinaDate(at)
  const isUnbroken = isSign || (last?.day === formatChinaDate(at - DAY_MS) && last.count < STREAK_DAYS)
  return { isSign, count: isUnbroken ? last!.count : 0 }
}

/**
 * Checks a user in for the day of `at`. Returns whether this is the seventh day in a row: then the caller must give the
 * user a coupon.
 */
export function checkInAndRewardStreak(uid: number, at: number): boolean {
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
