/*
 * Formats a duration as clock text; the hours don't wrap at 24.
 */
import { twoDigits } from '@/common/time/time'

/** 65 seconds are "00:01:05". */
export function clockText(seconds: number): string {
  return [seconds / 3600, seconds / 60 % 60, seconds % 60].map(part => twoDigits(Math.floor(part))).join(':')
}
