let last = 0

/** Creates a unique id for a message without a server id, based on the current time. */
export function createLocalMessageId(): number {
  last = Math.max(Date.now(), last + 1)
  return last
}
