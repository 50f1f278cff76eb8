/** So long one group's packets may occupy the server before it answers others. */
const SLICE_MS = 20

const queues = new Map<number, Iterator<unknown>[]>()

/** Works for one slice on the first group that has something to send; then it is the next group's turn. */
function work(): void {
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
    setImmediate(work)
}

/** Sends a packet to a group step by step, after the group's earlier ones: a long text for thousands would block the server for seconds. */
export function broadcast(groupId: number, sending: Iterator<unknown>): void {
  const isIdle = !queues.size
  queues.set(groupId, [...queues.get(groupId) ?? [], sending])
  if (isIdle)
    work()
}
