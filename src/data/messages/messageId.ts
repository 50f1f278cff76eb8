let last = 0

/** An id for a message that has none of the server: the time, and never the same twice. */
export function nextMessageId(): number {
  last = Math.max(Date.now(), last + 1)
  return last
}
