/** What `serverNow` adds to `performance.now()` to get the server's time */
let offset: number | undefined
let isFromResponse = false

/**
 * Sets the clock of `serverNow` by a server response, because the phone's clock may be wrong. Every response must do
 * so, because `performance.now()` may stop while the phone sleeps. `arrivedAt` is when the response began to arrive.
 */
export function setServerTime(time: number, arrivedAt = performance.now()): void {
  if (time > 0) {
    offset = time - arrivedAt
    isFromResponse = true
  }
}

/** Returns the server's current time, or the device's as long as the server's is unknown. */
export const serverNow = (): number => Math.round(offset === undefined ? Date.now() : offset + performance.now())

/**
 * Sets the clock of `serverNow` by a packet, unless a response has already done so. A transient packet has just been
 * sent; from any other, we only know that the server's time can't be earlier.
 */
export function updateServerTimeFromPacket(time: number, isTransient: boolean): void {
  if (!isFromResponse && time > 0 && (isTransient || time > serverNow()))
    offset = time - performance.now()
}

const MAX_FUTURE_MS = 24 * 3600_000

/** Returns the time of a message. If it is missing or more than a day in the future, returns the current time. */
export function plausibleTimeOrNow(value: unknown): number {
  const time = Number(value)
  return time > 0 && time < Math.max(serverNow(), Date.now()) + MAX_FUTURE_MS ? time : serverNow()
}
