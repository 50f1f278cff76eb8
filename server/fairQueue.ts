import { Refusal } from './refusal'

/** Fewer than the threads that Node.js has for slow work: reading files needs them too. */
const MAX_RUNNING = 3
const MAX_RUNNING_PER_ADDRESS = 2
const MAX_WAITING_PER_ADDRESS = 1000

interface Lane {
  running: number
  waiting: (() => Promise<void>)[]
}

const lanes = new Map<string, Lane>()
let running = 0
let isScheduled = false

/** One round at a time, so that other requests are answered between two. */
function schedule(): void {
  if (!isScheduled)
    setImmediate(startNext)
  isScheduled = true
}

function startNext(): void {
  isScheduled = false
  for (const [address, lane] of lanes) {
    if (running >= MAX_RUNNING)
      return
    if (!lane.running && !lane.waiting.length)
      lanes.delete(address)
    if (lane.running >= MAX_RUNNING_PER_ADDRESS || !lane.waiting.length)
      continue
    // To the end of the line: the next turn belongs to another address.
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

/**
 * Runs slow work that anybody may ask for: drawing, hashing. Addresses take turns, so that one that asks for
 * a lot waits alone, and between two turns other requests are answered.
 */
export function runFairly<T>(address: string, work: () => T | Promise<T>): Promise<T> {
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
