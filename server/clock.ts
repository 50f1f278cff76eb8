import type { Stored } from './world/collection'
import { defineCollection } from './world/collection'

/**
 * By how many milliseconds the server's clock is ahead of the real time. `/dev/clock` changes it for trying things out.
 * It's stored, so a restart keeps it.
 */
const clock = defineCollection<Stored & { ahead: number }>('clock')

export const now = (): number => Date.now() + (clock.get(1)?.ahead ?? 0)

interface DelayedJob extends Stored {
  name: string
  time: number
  about: unknown
}

const delayedJobs = defineCollection<DelayedJob>('dues')
const jobHandlers = new Map<string, (about: any) => void>()

/**
 * Defines a job that runs at a scheduled time, also after a restart:
 * `const orderExpiry = defineDelayedJob('orderExpires', (id: number) => …)`, then `orderExpiry.scheduleAt(time, id)`.
 * A scheduled job can't be cancelled, so `work` checks whether it still applies. It must be synchronous.
 */
export function defineDelayedJob<About extends string | number | object>(name: string, work: (about: About) => void) {
  if (jobHandlers.has(name))
    throw new Error(`two works are called ${name}`)
  jobHandlers.set(name, work)
  return { scheduleAt: (time: number, about: About): void => void delayedJobs.add({ name, time, about }) }
}

/** Runs the jobs that are due, earliest first. A failing job doesn't stop the others. */
function runDueJobs(): void {
  const ready = delayedJobs.all().filter(({ time }) => time <= now()).sort((one, other) => one.time - other.time)
  for (const { id, name, about } of ready) {
    try {
      jobHandlers.get(name)?.(about)
    }
    catch (error) {
      console.error(name, about, error)
    }
    delayedJobs.remove(id)
  }
}

export function advanceClock(ms: number): void {
  const ahead = (clock.get(1)?.ahead ?? 0) + ms
  if (clock.get(1))
    clock.change(1, { ahead })
  else
    clock.add({ id: 1, ahead })
  runDueJobs()
}

const TICK_MS = 200

/** Starts running due jobs; returns the function that stops it. */
export function startJobRunner(): () => void {
  const ticking = setInterval(runDueJobs, TICK_MS)
  return () => clearInterval(ticking)
}
