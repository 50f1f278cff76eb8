/*
 * Splits a duration into clock parts and drops fractions: 59.9 gives "00:00:59".
 */
import { twoDigits } from '@/common/time/time'

/** Formats 65 seconds as "00:01:05". */
export function formatCallDuration(seconds: number): string {
  return [seconds / 3600, seconds / 60 % 60, seconds % 60].map(part => twoDigits(Math.floor(part))).join(':')
}
