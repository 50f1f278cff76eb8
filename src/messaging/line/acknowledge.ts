import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { received } from '@/api/message'
import { hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { kindOf } from '@/wire/packets'
import { say } from './connection'

/** So long a packet waits for the server's yes. Without an answer it is taken all the same. */
const PATIENCE_MS = 200
const AGAIN_MS = 15_000

const keyOf = ({ id, action }: SocketPacket) => `${id} ${action}`
/**
 * Packets whose confirmation is done, or goes on until there is an answer. They may still come a second time, even long
 * after it: nothing is left to do for them.
 */
const settled = new Set<string>()
export const isSettled = (packet: SocketPacket): boolean => settled.has(keyOf(packet))
export const markSettled = (packets: SocketPacket[]): void => packets.forEach(packet => packet.id && settled.add(keyOf(packet)))
/** The server still has them: when they come again, they are confirmed again. */
export const markRefused = (packets: SocketPacket[]): void => packets.forEach(packet => settled.delete(keyOf(packet)))
export const forgetSettled = (): void => settled.clear()

/** Confirms a packet in the way that is meant for it. */
export async function confirm({ id, action }: SocketPacket): Promise<void> {
  const confirmedBy = kindOf({ action })?.confirmedBy
  if (!id)
    return
  if (confirmedBy === 'channel')
    say({ say: 'got', id: Number(id), action })
  else if (!confirmedBy)
    await received(id, action)
}

/** A confirmation without an answer is repeated for as long as its user is signed in. */
function later(packet: SocketPacket): void {
  const { token } = useUser()
  setTimeout(() => token && useUser().token === token && ask(packet), AGAIN_MS)
}

async function ask(packet: SocketPacket): Promise<boolean> {
  try {
    await confirm(packet)
    return true
  }
  catch (error) {
    if (!isRefusal(error)) {
      later(packet)
      return true
    }
    markRefused([packet])
    if (error.message)
      hint_text(error.message)
    return false
  }
}

/** Confirms a packet that has just come. False when the server refuses: then it still has the packet. */
export function acknowledge(packet: SocketPacket): Promise<boolean> {
  markSettled([packet])
  return Promise.race([ask(packet), new Promise<true>(resolve => setTimeout(resolve, PATIENCE_MS, true))])
}
