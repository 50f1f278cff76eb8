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

/** Servers tell whole seconds, and a packet takes its time. */
const ROOM_MS = 60_000

/** When something was written, as far as that can be: what is dated ahead of now, or not at all, counts as new. */
export function timeOf(given: unknown): number {
  const [time, now] = [Number(given), serverNow()]
  return time > 0 && time < now + ROOM_MS ? time : now
}
