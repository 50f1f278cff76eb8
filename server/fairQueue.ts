import { createTooFrequentRefusal } from './rateLimiter'

const MAX_WAITING_PER_SENDER = 1000

interface Lane {
  running: number
  waiting: (() => Promise<void>)[]
}

/**
 * Creates a queue in which the senders of requests take turns, so that many requests from one sender don't delay the
 * others. A sender is a user or an IP address.
 */
export function createFairQueue(maxRunning: number, maxRunningPerSender: number) {
  const lanes = new Map<string, Lane>()
  let running = 0
  let isScheduled = false

  /** Starts work only once per event loop turn, so that the server can handle other requests in between. */
  function schedule(): void {
    if (!isScheduled)
      setImmediate(startNext)
    isScheduled = true
  }

  function startNext(): void {
    isScheduled = false
    for (const [sender, lane] of lanes) {
      if (running >= maxRunning)
        return
      if (!lane.running && !lane.waiting.length)
        lanes.delete(sender)
      if (lane.running >= maxRunningPerSender || !lane.waiting.length)
        continue
      // Move the sender to the end of the queue, so that another one is next.
      lanes.delete(sender)
      lanes.set(sender, lane)
      lane.running++
      running++
      lane.waiting.shift()!().finally(() => {
        lane.running--
        running--
        schedule()
      })
    }
  }

  return async function runFairly<T>(sender: string, work: () => T | Promise<T>): Promise<T> {
    const lane = lanes.get(sender) ?? { running: 0, waiting: [] }
    lanes.set(sender, lane)
    if (lane.waiting.length >= MAX_WAITING_PER_SENDER)
      throw createTooFrequentRefusal()
    return new Promise<T>((resolve, reject) => {
      lane.waiting.push(async () => {
        try {
          resolve(await work())
        }
        catch (error) {
          reject(error)
        }
      })
      schedule()
    })
  }
}

/**
 * Runs slow work that anybody may request, such as drawing and hashing; IP addresses take turns. At most three run at a
 * time, because Node.js has only four threads for this, and reading files needs one, too.
 */
export const runFairly = createFairQueue(3, 2)
