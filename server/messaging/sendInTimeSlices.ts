/** How long one group's packets may block the server at a time */
const SLICE_MS = 20

const queues = new Map<number, Iterator<unknown>[]>()

/** Sends packets to the first chat group in the queue for one time slice, then moves that group to the end. */
function sendSlice(): void {
  const [[groupId, queue]] = queues
  const until = performance.now() + SLICE_MS
  while (queue.length && performance.now() < until) {
    if (queue[0].next().done)
      queue.shift()
  }
  queues.delete(groupId)
  if (queue.length)
    queues.set(groupId, queue)
  if (queues.size)
    setImmediate(sendSlice)
}

/**
 * Sends a packet to a group's members in time slices: a long text for thousands of members would block the server for
 * seconds. Each step of `sending` sends it to one device.
 */
export function sendInTimeSlices(groupId: number, sending: Iterator<unknown>): void {
  const isIdle = !queues.size
  queues.set(groupId, [...queues.get(groupId) ?? [], sending])
  if (isIdle)
    sendSlice()
}
