import { now } from './clock'
import { Refusal } from './refusal'

const resets: (() => void)[] = []

/** The clock may have been moved ahead: limits would hold until then. */
export const resetAllowances = (): void => resets.forEach(reset => reset())

/** Refuses who takes more than so much of something within a time. The next time begins for all at once. */
export function allowance(most: number, withinMs: number): (who: number | string, amount?: number) => void {
  const used = new Map<number | string, number>()
  let until = 0
  resets.push(() => until = 0)
  return (who, amount = 1) => {
    if (now() >= until) {
      used.clear()
      until = now() + withinMs
    }
    const sum = (used.get(who) ?? 0) + amount
    if (sum > most)
      throw new Refusal('操作过于频繁，请稍后再试')
    used.set(who, sum)
  }
}
