/** The server's time minus `performance.now()` */
let offset: number | undefined
let isFromResponse = false

/**
 * Sets the clock by a server response, because the phone's clock may be wrong. Must be repeated, because
 * `performance.now()` may stop while the phone sleeps. `arrivedAt` is when the response began to arrive.
 */
export function setServerTime(time: number, arrivedAt = performance.now()): void {
  if (time > 0) {
    offset = time - arrivedAt
    isFromResponse = true
  }
}

/** The current time according to the server */
export const serverNow = (): number => Math.round(offset === undefined ? Date.now() : offset + performance.now())

/**
 * Estimates the server time from a packet if no response has provided it: packets are never sent in the future, and
 * transient ones have just been sent.
 */
export function updateServerTimeFromPacket(time: number, isTransient: boolean): void {
  if (!isFromResponse && time > 0 && (isTransient || time > serverNow()))
    offset = time - performance.now()
}

const MAX_FUTURE_MS = 24 * 3600_000

/** Returns the time of a message. If it is missing or more than a day in the future, returns the current time. */
export function messageTimeOf(value: unknown): number {
  const time = Number(value)
  return time > 0 && time < Math.max(serverNow(), Date.now()) + MAX_FUTURE_MS ? time : serverNow()
}
