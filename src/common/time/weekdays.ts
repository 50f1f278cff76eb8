const MONDAY_FIRST = '一二三四五六日'
const SUNDAY_FIRST = '日一二三四五六'
const EVERY_DAY = '每天'

/** Parses the weekdays on which a broadcast repeats, such as "1,3,5" with 1 for Monday; "0" means none. */
export const parseWeekdays = (days: string): number[] => days.split(',').filter(day => /^[1-7]$/.test(day)).map(Number)

/** Formats the weekdays on which a broadcast repeats: "1,3,5" becomes "一三五", and all seven become "每天". */
export function convertRepeatTime(days = ''): string {
  const text = days.split(',').map(day => MONDAY_FIRST[Number(day.trim() || 0) - 1] ?? '').join('')
  return text === MONDAY_FIRST ? EVERY_DAY : text
}

/** Parses a text from `convertRepeatTime`: "一三五" becomes 1, 3 and 5. */
export const parseWeekdayNames = (text: string): number[] => [...text === EVERY_DAY ? MONDAY_FIRST : text].map(day => MONDAY_FIRST.indexOf(day) + 1).filter(Boolean)

/** Returns a list of the weekdays named in a text such as "一三五", sorted from Sunday to Saturday. */
export function parseRepeatString(text = ''): string[] {
  return [...SUNDAY_FIRST].filter(day => text.includes(day))
}
