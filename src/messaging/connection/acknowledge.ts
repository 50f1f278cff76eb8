import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { received } from '@/api/message'
import { hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { packetKindOf } from '@/wire/packets'
import { sendToServer } from './connection'

/** Longest wait for the server's confirmation before a packet is handled anyway */
const TIMEOUT_MS = 200
const RETRY_DELAY_MS = 15_000

const keyOf = ({ id, action }: SocketPacket) => `${id} ${action}`
/** Packets that are confirmed, or whose confirmation is being retried. Redeliveries of them are ignored. */
const confirmed = new Set<string>()
export const isConfirmed = (packet: SocketPacket): boolean => confirmed.has(keyOf(packet))
export const markConfirmed = (packets: SocketPacket[]): void => packets.forEach(packet => packet.id && confirmed.add(keyOf(packet)))
/** Makes sure that packets are confirmed again when the server redelivers them. */
export const unmarkConfirmed = (packets: SocketPacket[]): void => packets.forEach(packet => confirmed.delete(keyOf(packet)))
export const clearConfirmed = (): void => confirmed.clear()

/** Confirms a packet over the connection or by a request, depending on its kind. */
export async function sendPacketConfirmation({ id, action }: SocketPacket): Promise<void> {
  const confirmedBy = packetKindOf({ action })?.confirmedBy
  if (!id)
    return
  if (confirmedBy === 'channel')
    sendToServer({ say: 'got', id: Number(id), action })
  else if (!confirmedBy)
    await received(id, action)
}

/** Retries a confirmation for as long as the same user is signed in. */
function scheduleRetry(packet: SocketPacket): void {
  const { token } = useUser()
  setTimeout(() => token && useUser().token === token && tryToConfirm(packet), RETRY_DELAY_MS)
}

async function tryToConfirm(packet: SocketPacket): Promise<boolean> {
  try {
    await sendPacketConfirmation(packet)
    return true
  }
  catch (error) {
    if (!isRefusal(error)) {
      scheduleRetry(packet)
      return true
    }
    unmarkConfirmed([packet])
    if (error.message)
      hint_text(error.message)
    return false
  }
}

/** Confirms a packet that has just arrived. Returns false if the server refuses and therefore keeps the packet. */
export function confirmNewPacket(packet: SocketPacket): Promise<boolean> {
  markConfirmed([packet])
  return Promise.race([tryToConfirm(packet), new Promise<true>(resolve => setTimeout(resolve, TIMEOUT_MS, true))])
}
