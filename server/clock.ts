import type { Stored } from './world/collection'
import { collection } from './world/collection'

/** The server's time. For trying things out it can be moved ahead, and stays so over a restart. */
const clock = collection<Stored & { ahead: number }>('clock')

export const now = (): number => Date.now() + (clock.get(1)?.ahead ?? 0)

interface Due extends Stored {
  name: string
  time: number
  about: unknown
}

const dues = collection<Due>('dues')
const works = new Map<string, (about: any) => void>()

/**
 * What happens by itself at a time: `const expire = due('orderExpires', (id: number) => …)`, then `expire.at(time, id)`.
 * It survives a restart. The work finds out itself whether it is still wanted, and is done in one go.
 */
export function due<About extends string | number | object>(name: string, work: (about: About) => void) {
  if (works.has(name))
    throw new Error(`two works are called ${name}`)
  works.set(name, work)
  return { at: (time: number, about: About): void => void dues.add({ name, time, about }) }
}

/** Does what is due, the earliest first. One that fails keeps no other up. */
function keepTime(): void {
  const ready = dues.all().filter(({ time }) => time <= now()).sort((one, other) => one.time - other.time)
  for (const { id, name, about } of ready) {
    try {
      works.get(name)?.(about)
    }
    catch (error) {
      console.error(name, about, error)
    }
    dues.remove(id)
  }
}

export function moveClock(ms: number): void {
  const ahead = (clock.get(1)?.ahead ?? 0) + ms
  if (clock.get(1))
    clock.change(1, { ahead })
  else
    clock.add({ id: 1, ahead })
  keepTime()
}

const TICK_MS = 200

/** Follows the time until the answer is called. */
export function startClock(): () => void {
  const ticking = setInterval(keepTime, TICK_MS)
  return () => clearInterval(ticking)
}
