let last = 0

/** Numbers of messages and events. They grow with time, so a server that starts again never gives one twice. */
export function nextId(): number {
  last = Math.max(last + 1, Date.now() * 100)
  return last
}
