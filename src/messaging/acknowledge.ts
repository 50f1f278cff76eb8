import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { received } from '@/api/message'
import { hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { kindOf } from '@/wire/packets'
import { say } from './connection'

const LONGEST_ANSWER_MS = 5000
const AGAIN_MS = 15_000

/** A confirmation without an answer is repeated for as long as its user is signed in. */
function later(packet: SocketPacket): void {
  const { token } = useUser()
  setTimeout(() => token && useUser().token === token && acknowledge(packet), AGAIN_MS)
}

/** Confirms a packet. False when the server refuses: then it still has the packet. */
export async function acknowledge(packet: SocketPacket): Promise<boolean> {
  const { id, action } = packet
  if (!id)
    return true
  const confirmedBy = kindOf(packet)?.confirmedBy
  if (confirmedBy === 'channel')
    say({ say: 'got', id: Number(id), action })
  if (confirmedBy)
    return true
  try {
    await received(id, action, AbortSignal.timeout(LONGEST_ANSWER_MS))
    return true
  }
  catch (error) {
    if (!isRefusal(error)) {
      later(packet)
      return true
    }
    if (error.message)
      hint_text(error.message)
    return false
  }
}
