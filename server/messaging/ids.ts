import { now } from '../clock'
/** Leaves room below the generated ids for the first messages, whose ids count from 1. */
const IDS_PER_MS = 100

let lastId = 0
let lastTime = 0

/** Lets ids and timestamps of newly seeded data start from the real time, even if the clock had been moved ahead. */
export function resetIds(): void {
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
