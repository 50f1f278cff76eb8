import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { received } from '@/api/message'
import { hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { packetDefinitionOf } from '@/wire/packets'
import { sendToServer } from './connection'

/** Longest wait for the response to a confirmation. After that, the packet is handled anyway. */
const TIMEOUT_MS = 200
const RETRY_DELAY_MS = 15_000

const keyOf = ({ id, action }: SocketPacket) => `${id} ${action}`
/**
 * Packets that were confirmed to the server since messaging started, or are being confirmed. Redeliveries of them are
 * ignored.
 */
const confirmedKeys = new Set<string>()
export const isPacketConfirmed = (packet: SocketPacket): boolean => confirmedKeys.has(keyOf(packet))
export const markPacketsConfirmed = (packets: SocketPacket[]): void => packets.forEach(packet => packet.id && confirmedKeys.add(keyOf(packet)))
/** Removes the marks of packets whose confirmation the server refused, so that they are handled when redelivered. */
export const unmarkPacketsConfirmed = (packets: SocketPacket[]): void => packets.forEach(packet => confirmedKeys.delete(keyOf(packet)))
export const clearConfirmationMarks = (): void => confirmedKeys.clear()

/** Confirms a packet to the server, over the connection or by a request. Transient packets need no confirmation. */
export async function sendPacketConfirmation({ id, action }: SocketPacket): Promise<void> {
  const confirmedBy = packetDefinitionOf({ action })?.confirmedBy
  if (!id)
    return
  if (confirmedBy === 'channel')
    sendToServer({ say: 'got', id: Number(id), action })
  else if (!confirmedBy)
    await received(id, action)
}

/** Retries a confirmation later if the same user is still signed in. */
function scheduleRetry(packet: SocketPacket): void {
  const { token } = useUser()
  setTimeout(() => token && useUser().token === token && confirmOrScheduleRetry(packet), RETRY_DELAY_MS)
}

async function confirmOrScheduleRetry(packet: SocketPacket): Promise<boolean> {
  try {
    await sendPacketConfirmation(packet)
    return true
  }
  catch (error) {
    if (!isRefusal(error)) {
      scheduleRetry(packet)
      return true
    }
    unmarkPacketsConfirmed([packet])
    if (error.message)
      hint_text(error.message)
    return false
  }
}

/**
 * Confirms a packet that has just arrived. Returns false if the server refuses: the packet must not be handled, because
 * the server will deliver it again. Other failures are retried in the background.
 */
export function confirmPacketBeforeHandling(packet: SocketPacket): Promise<boolean> {
  markPacketsConfirmed([packet])
  return Promise.race([confirmOrScheduleRetry(packet), new Promise<true>(resolve => setTimeout(resolve, TIMEOUT_MS, true))])
}
