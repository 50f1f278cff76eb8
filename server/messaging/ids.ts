import { now } from '../clock'
/** How many ids each millisecond has. A server that used more could repeat some after a restart. */
const IDS_PER_MS = 100

let lastId = 0
let lastTime = 0

/**
 * Makes ids and unique timestamps start from the current time again, for newly seeded data: the clock may have been
 * moved ahead before.
 */
export function resetIdAndTimeCounters(): void {
  lastId = lastTime = 0
}

/** Returns a new id for a message or event. Ids grow with time, so that a restarted server never repeats one. */
export function nextId(): number {
  lastId = Math.max(lastId + 1, now() * IDS_PER_MS)
  return lastId
}

/** Returns a timestamp that no other message has, so that sorting by time is unambiguous. */
export function nextUniqueTime(): number {
  lastTime = Math.max(lastTime + 1, now())
  return lastTime
}
