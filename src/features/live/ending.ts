import { isUnanswered } from '@/api/client'
import { leaveImRoom } from '@/api/live'

let current = new AbortController()

/** What is still on its way belongs to the user's last broadcast, and must not end the one that begins now. */
export function beginAnother(): AbortSignal {
  current.abort()
  current = new AbortController()
  return current.signal
}

/** Takes the user's own broadcast off the air and answers its figures, asked for again when the answer got lost. */
export async function endBroadcast(roomCode?: string, quiet = false) {
  const { signal } = current
  const end = () => leaveImRoom(roomCode, signal, quiet)
  const { data } = await end().catch(error => isUnanswered(error) && !signal.aborted ? end() : Promise.reject(error))
  return data
}
