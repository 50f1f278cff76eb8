import { isNoResponseError } from '@/api/client'
import { leaveImRoom } from '@/api/live'

let pendingEnds = new AbortController()

/**
 * Called before a broadcast starts: cancels requests that still try to end an earlier one, because they would end the
 * new one.
 */
export function cancelPendingEndRequests(): void {
  pendingEnds.abort()
  pendingEnds = new AbortController()
}

/**
 * Ends the user's own broadcast on the server and returns its statistics. Microphone and camera stay on. Retries once
 * when the response got lost.
 */
export async function endBroadcastOnServer(roomCode?: string, quiet = false) {
  const { signal } = pendingEnds
  const end = () => leaveImRoom(roomCode, signal, quiet)
  const { data } = await end().catch(error => isNoResponseError(error) && !signal.aborted ? end() : Promise.reject(error))
  return data
}
