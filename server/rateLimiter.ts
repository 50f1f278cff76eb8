import { now } from './clock'
import { Refusal } from './refusal'

const resets: (() => void)[] = []

/**
 * Forgets everything that was counted towards any rate limit. Otherwise, after the clock was moved ahead and back, a
 * limit would last until that later time.
 */
export const resetRateLimits = (): void => resets.forEach(reset => reset())

export const createTooFrequentRefusal = (): Refusal => new Refusal('操作过于频繁，请稍后再试')

/** Counts how much each `key` uses within a period. The period is the same for all keys. */
export function createUsageCounter(withinMs: number) {
  const used = new Map<number | string, number>()
  let until = 0
  resets.push(() => until = 0)
  function get(key: number | string): number {
    if (now() >= until) {
      used.clear()
      until = now() + withinMs
    }
    return used.get(key) ?? 0
  }
  return { get, add: (key: number | string, amount: number): void => void used.set(key, get(key) + amount) }
}

/** Creates a function that throws when `key` uses more than `maxAmount` within a period. */
export function createRateLimiter(maxAmount: number, withinMs: number): (key: number | string, amount?: number) => void {
  const usage = createUsageCounter(withinMs)
  return (key, amount = 1) => {
    if (usage.get(key) + amount > maxAmount)
      throw createTooFrequentRefusal()
    usage.add(key, amount)
  }
}
