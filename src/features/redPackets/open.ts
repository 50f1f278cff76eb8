/*
 * Decides what a tap on a red packet does, and takes a share of it. `tapPacket` asks the server
 * only while the message says the packet is open, then shows its details, puts it in `offered`, or
 * hints that it has expired. `grab` takes the share of an offered packet. Both store a changed
 * state in the message through `keepState`, so later taps can do without the request.
 */
import type { MessageRow } from '@/data/types'
import type { RedPacketContent } from '@/wire/redPacket'
import { shallowRef } from 'vue'
import { isRefusal, refusedWith } from '@/api/client'
import { getRedIsOver, getRedPacket } from '@/api/redPacket'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { chatOf } from '@/data/chats/chatKind'
import { set_get_rob } from '@/data/content/redPacket'
import { database } from '@/db/session'
import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { raise } from '@/frame/news'
import { hint_text, whileLoading } from '@/frame/overlays'
import { isBound } from '@/session/bound'
import { NOTHING_LEFT, PACKET, redPacketContent } from '@/wire/redPacket'

export interface OpenPacket {
  row: MessageRow
  packet: RedPacketContent
}

/** The packet that waits to be opened, above its chat */
export const offered = shallowRef<OpenPacket>()

export const packetIn = (row: Pick<MessageRow, 'content'>): RedPacketContent | undefined => read(redPacketContent, row.content)
export const showPacket = (id: number): void => jump_url('/pages/red_envelope/rob_details', { id })

/** The bubble remembers how its packet stands for this user. */
async function keepState(row: MessageRow, state: number): Promise<void> {
  const { id, messageId, timestamp } = row
  // The state is merged into the existing content, so the packet's other fields survive.
  await set_get_rob({ id, messageId, timestamp, content: { ...readJson<Record<string, unknown>>(row.content), is_red_open: state } })
  raise('updateMessageList', { ...chatOf(row, database().userId), changed: [messageId] })
}

/** What a tap on a packet does depends on how it stands. */
export async function tapPacket(row: MessageRow): Promise<void> {
  const packet = packetIn(row)!
  // Cleared before the first await, so a tap that ends early leaves no older packet on offer.
  offered.value = undefined
  if (!await isBound())
    return
  const isHere = fromHere()
  const known = packet.is_red_open
  const state = known === PACKET.open ? (await whileLoading('打开中...', getRedIsOver(packet.id))).data.userIsDraw : known
  // Stored before the check of the page, so the answer is kept even if the user has left
  // meanwhile.
  if (known === PACKET.open && state !== PACKET.open)
    await keepState(row, state)
  if (state !== PACKET.expired && !await isHere())
    return
  if (state === PACKET.taken)
    showPacket(packet.id)
  else if (state !== PACKET.expired)
    offered.value = { row, packet: { ...packet, is_red_open: state } }
  else if (known === PACKET.open)
    hint_text('红包已过期')
}

/** Takes a share of this very packet, whichever was tapped since. Answers how it stands then. */
export async function grab({ row, packet }: OpenPacket): Promise<number> {
  try {
    await getRedPacket(packet.id, row.sender)
  }
  catch (error) {
    // The code for an empty packet can come as the refusal's own code or inside the JSON text of
    // its data.
    const isEmpty = refusedWith(error, NOTHING_LEFT) || (isRefusal(error) && readJson<{ code?: unknown }>(error.data)?.code === NOTHING_LEFT)
    // Any other failure, a lost answer included, stores nothing: the message still says open, and
    // the next tap asks the server again.
    if (!isEmpty)
      return PACKET.open
    await keepState(row, PACKET.empty)
    return PACKET.empty
  }
  await keepState(row, PACKET.taken)
  return PACKET.taken
}
