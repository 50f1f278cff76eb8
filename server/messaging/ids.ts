import { now } from '../clock'
/** Room for the ids of a world's first messages, which count from 1 */
const PER_MS = 100

let lastId = 0
let lastTime = 0

/** A new world begins at the time of this machine, wherever the clock of the last one stood. */
export function resetIds(): void {
  lastId = lastTime = 0
}

/** Numbers of messages and events. They grow with time, so a server that starts again never gives one twice. */
export function nextId(): number {
  lastId = Math.max(lastId + 1, now() * PER_MS)
  return lastId
}

/** The time of a message. No two have the same: whoever sorts by it gets the one order that there is. */
export function nextTime(): number {
  lastTime = Math.max(lastTime + 1, now())
  return lastTime
}
