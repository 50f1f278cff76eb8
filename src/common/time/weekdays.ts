const MONDAY_FIRST = '一二三四五六日'
const SUNDAY_FIRST = '日一二三四五六'
const EVERY_DAY = '每天'

/** Formats the weekdays on which a broadcast repeats: "1,3,5" becomes "一三五". */
export function convertRepeatTime(days = ''): string {
  const text = days.split(',').map(day => MONDAY_FIRST[Number(day.trim() || 0) - 1] ?? '').join('')
  return text === MONDAY_FIRST ? EVERY_DAY : text
}

/** The weekdays mentioned in a text, starting with Sunday */
export function parseRepeatString(text = ''): string[] {
  return [...SUNDAY_FIRST].filter(day => text.includes(day))
}
