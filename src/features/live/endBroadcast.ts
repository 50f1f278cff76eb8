import { isUnanswered } from '@/api/client'
import { leaveImRoom } from '@/api/live'

let pendingEnds = new AbortController()

/**
 * Cancels requests that still try to end an earlier broadcast, because they would end the new one. The returned signal
 * aborts when yet another broadcast starts.
 */
export function cancelPendingEnds(): AbortSignal {
  pendingEnds.abort()
  pendingEnds = new AbortController()
  return pendingEnds.signal
}

/** Ends the user's own broadcast and returns its statistics. Retries once when the response got lost. */
export async function endBroadcast(roomCode?: string, quiet = false) {
  const { signal } = pendingEnds
  const end = () => leaveImRoom(roomCode, signal, quiet)
  const { data } = await end().catch(error => isUnanswered(error) && !signal.aborted ? end() : Promise.reject(error))
  return data
}
