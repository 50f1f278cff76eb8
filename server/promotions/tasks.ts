import type { SignInfo, TaskProgress } from '@/wire/advertisement'
import { chinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { signedIn, taskViews, taskViewsOf, taskViewsOn } from '../world/rewards'

const TASKS_A_DAY = 5
/** Whatever devices somebody names: anybody can invent them. */
const TASKS_A_USER = 15
/** Stands for a day without a task */
const NO_TASK = 1
const POINTS_A_TASK = '0.5'
/** Signed in so many days in a row, one gets a train coupon, and the row begins anew. */
const ROW = 7

const today = () => chinaDay(now())

export function progressOf(uid: number, device: string): Pick<TaskProgress, 'maxTimes' | 'times' | 'flag'> {
  const times = taskViewsOn(`${device} ${today()}`).filter(one => one.isCounted).length
  const own = taskViewsOf(uid).filter(({ day, isCounted }) => isCounted && day === today()).length
  return { maxTimes: own < TASKS_A_USER ? TASKS_A_DAY : Math.max(times, NO_TASK), times, flag: taskViewsOf(uid).at(-1)?.isCounted ?? false }
}

export function isTaskLeft(uid: number, device: string): boolean {
  const { times, maxTimes } = progressOf(uid, device)
  return maxTimes > NO_TASK && times < maxTimes
}

/** Answers what it earned; nothing once the device has had its share of the day. */
export function watchTask(uid: number, device: string): string | undefined {
  const isCounted = isTaskLeft(uid, device)
  taskViews.add({ uid, device, day: today(), isCounted })
  return isCounted ? POINTS_A_TASK : undefined
}

export function signInfoOf(uid: number, at = now()): SignInfo {
  const last = signedIn.get(uid)
  const isSign = !!last && last.day >= chinaDay(at)
  const goesOn = isSign || (last?.day === chinaDay(at - DAY_MS) && last.count < ROW)
  return { isSign, count: goesOn ? last!.count : 0 }
}

/** Signs in for the day of `at`. Answers whether the row is full with it. */
export function signDay(uid: number, at: number): boolean {
  const { isSign, count } = signInfoOf(uid, at)
  if (isSign)
    return false
  const day = { day: chinaDay(at), count: count + 1 }
  if (signedIn.get(uid))
    signedIn.change(uid, day)
  else
    signedIn.add({ id: uid, ...day })
  return day.count === ROW
}
