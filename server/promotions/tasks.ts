import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { couponTemplates, giveCoupon } from '../bank/coupons'
import { changePoints } from '../bank/points'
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
/** The `type` and `couponType` of the coupon that seven check-ins in a row earn: a discount on a train fare */
const TRAIN_COUPON = 1
const FARE_DISCOUNT = 1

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
 * Records an advertisement that was watched for the daily task, and credits its points unless the day's limit is
 * reached.
 */
export function rewardTaskAdView(uid: number, device: string): void {
  const isCounted = hasAdTaskLeft(uid, device)
  taskAdViews.add({ uid, device, day: today(), isCounted })
  if (isCounted)
    changePoints(uid, POINTS_PER_TASK, { kind: POINTS_CATEGORIES.other, title: '看广告领工分' })
}

export function checkInInfoOf(uid: number, at = now()): SignInfo {
  const last = checkInStreaks.get(uid)
  const isSign = !!last && last.day >= formatChinaDate(at)
  const isUnbroken = isSign || (last?.day === formatChinaDate(at - DAY_MS) && last.count < STREAK_DAYS)
  return { isSign, count: isUnbroken ? last!.count : 0 }
}

/** Checks a user in for the day of `at`, and gives a train coupon for the seventh day in a row. */
export function checkInAndRewardStreak(uid: number, at: number): void {
  const { isSign, count } = checkInInfoOf(uid, at)
  if (isSign)
    return
  const day = { day: formatChinaDate(at), count: count + 1 }
  if (checkInStreaks.get(uid))
    checkInStreaks.change(uid, day)
  else
    checkInStreaks.add({ id: uid, ...day })
  if (day.count < STREAK_DAYS)
    return
  const coupon = couponTemplates.all().find(({ type, couponType }) => type === TRAIN_COUPON && couponType === FARE_DISCOUNT)
  if (coupon)
    giveCoupon(uid, coupon.id)
}
