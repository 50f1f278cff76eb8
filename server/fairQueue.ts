import { Refusal } from './refusal'

const MAX_WAITING_PER_ADDRESS = 1000

interface Lane {
  running: number
  waiting: (() => Promise<void>)[]
}

/** Creates a queue in which addresses take turns, so that many requests from one address don't delay the others. */
export function createFairQueue(maxRunning: number, maxRunningPerAddress: number) {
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
    for (const [address, lane] of lanes) {
      if (running >= maxRunning)
        return
      if (!lane.running && !lane.waiting.length)
        lanes.delete(address)
      if (lane.running >= maxRunningPerAddress || !lane.waiting.length)
        continue
      // Move the address to the end of the queue, so that another one is next.
      lanes.delete(address)
      lanes.set(address, lane)
      lane.running++
      running++
      lane.waiting.shift()!().finally(() => {
        lane.running--
        running--
        schedule()
      })
    }
  }

  return function runFairly<T>(address: string, work: () => T | Promise<T>): Promise<T> {
    const lane = lanes.get(address) ?? { running: 0, waiting: [] }
    lanes.set(address, lane)
    if (lane.waiting.length >= MAX_WAITING_PER_ADDRESS)
      throw new Refusal('操作过于频繁，请稍后再试')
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
 * Runs slow work that anybody may request, such as drawing and hashing. At most three at a time, because Node.js has only
 * four threads for this, and reading files needs one, too.
 */
export const runFairly = createFairQueue(3, 2)
