/** By how much the server's clock is ahead of the time since this page began */
let ahead: number | undefined
let isCertain = false

/** A phone's own clock may be wrong, and may move. What the server has said of the time counts on from there. */
export function heardServerTime(time: number): void {
  if (time > 0) {
    ahead = time - performance.now()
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
