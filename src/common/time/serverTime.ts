/** By how much the server's clock is ahead of the time since this page began */
let ahead: number | undefined
let isCertain = false

/**
 * Sets the clock by an answer of the server. A phone's own clock may be wrong, and the time since this page began may
 * stand still while the phone sleeps: the next answer sets it right again. `arrivedAt`: when the answer began to arrive.
 */
export function heardServerTime(time: number, arrivedAt = performance.now()): void {
  if (time > 0) {
    ahead = time - arrivedAt
    isCertain = true
  }
}

/** Now, as the server would date it */
export const serverNow = (): number => Math.round(ahead === undefined ? Date.now() : ahead + performance.now())

/** Where answers don't tell the time, packets do: none was sent later than now, and what isn't kept was sent just now. */
export function heardPacketTime(time: number, isFresh: boolean): void {
  if (!isCertain && time > 0 && (isFresh || time > serverNow()))
    ahead = time - performance.now()
}

const MAX_AHEAD_MS = 24 * 3600_000

/**
 * The time of a message as its packet tells it. Missing, or more than a day ahead of every clock that this phone knows,
 * it counts as now. Otherwise it stays, since the phone may be wrong about the server's time.
 */
export function timeOf(given: unknown): number {
  const time = Number(given)
  return time > 0 && time < Math.max(serverNow(), Date.now()) + MAX_AHEAD_MS ? time : serverNow()
}
