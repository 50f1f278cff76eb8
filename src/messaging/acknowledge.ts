import type { SocketPacket } from '@/api/packet'
import { received } from '@/api/message'
import { hint_text } from '@/frame/overlays'
import { say } from './connection'
import { isRefusal } from './isRefusal'
import { confirmedHere, noAckActions } from './wire'

const LONGEST_ANSWER_MS = 5000

/** Confirms a packet. False when the server refuses: then it still has the packet. */
export async function acknowledge({ id, action }: SocketPacket): Promise<boolean> {
  if (!id)
    return true
  if (confirmedHere.has(Number(action)))
    say({ say: 'got', id: Number(id), action: String(action) })
  if (noAckActions.has(Number(action)))
    return true
  try {
    await received(id, action, AbortSignal.timeout(LONGEST_ANSWER_MS))
    return true
  }
  catch (error) {
    if (!isRefusal(error))
      return true
    if (error.message)
      hint_text(error.message)
    return false
  }
}
