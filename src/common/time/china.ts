import { DAY_MS } from './time'

/** China's time zone is UTC+8 all year. */
const OFFSET_MS = 8 * 3600_000

/** Formats a time in China, as servers send it: "2027-01-31 20:05:00". */
export const formatChinaTime = (time: number): string => new Date(time + OFFSET_MS).toISOString().slice(0, 19).replace('T', ' ')

/** Formats the date in China, such as "2027-01-31". */
export const formatChinaDate = (time: number): string => formatChinaTime(time).slice(0, 10)

/** Returns the midnight in China at which the day of `time` began, in milliseconds. */
export const startOfChinaDay = (time: number): number => Math.floor((time + OFFSET_MS) / DAY_MS) * DAY_MS - OFFSET_MS
