import { now } from './clock'
import { Refusal } from './refusal'

const resets: (() => void)[] = []

/**
 * Forgets everything that was counted towards any rate limit. Otherwise, after the clock was moved ahead and back, a
 * limit would last until that later time.
 */
export const resetRateLimits = (): void => resets.forEach(reset => reset())

/**
 * Creates a function that throws when `key` uses more than `maxAmount` within a period. The period is the same for all
 * keys.
 */
export function createRateLimiter(maxAmount: number, withinMs: number): (key: number | string, amount?: number) => void {
  const used = new Map<number | string, number>()
  let until = 0
  resets.push(() => until = 0)
  return (key, amount = 1) => {
    if (now() >= until) {
      used.clear()
      until = now() + withinMs
    }
    const sum = (used.get(key) ?? 0) + amount
    if (sum > maxAmount)
      throw new Refusal('操作过于频繁，请稍后再试')
    used.set(key, sum)
  }
}
