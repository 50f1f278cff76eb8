import type { MessageRow } from '@/data/types'
import type { RedPacketContent } from '@/wire/redPacket'
import { shallowRef } from 'vue'
import { isRefusal, isRefusedWith } from '@/api/client'
import { getRedIsOver, getRedPacket } from '@/api/redPacket'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { chatReferenceOfMessage } from '@/data/chats/chatReference'
import { set_get_rob } from '@/data/content/redPacket'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { jump_url } from '@/frame/navigation'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { ensureQuorvelAccountLinked } from '@/session/linkedAccount'
import { RED_PACKET_EMPTY, RED_PACKET_STATE, redPacketContent } from '@/wire/redPacket'

export interface OfferedRedPacket {
  row: MessageRow
  packet: RedPacketContent
}

/** The red packet that is displayed above the chat, for the user to open */
export const offeredRedPacket = shallowRef<OfferedRedPacket>()

export const parseRedPacket = (row: Pick<MessageRow, 'content'>): RedPacketContent | undefined => tryParseWithSchema(redPacketContent, row.content)
export const openRedPacketDetails = (id: number): void => jump_url('/pages/red_envelope/rob_details', { id })

/** Stores in a red packet's message whether the user can still take a share, has taken one, or came too late. */
async function saveState(row: MessageRow, state: number): Promise<void> {
  const { id, messageId, timestamp } = row
  await set_get_rob({ id, messageId, timestamp, content: { ...tryParseJson<Record<string, unknown>>(row.content), is_red_open: state } })
  emitAppEvent('updateMessageList', { ...chatReferenceOfMessage(row, database().userId), changed: [messageId] })
}

/**
 * Handles a tap on a red packet's message: shows the details if the user has taken a share, otherwise the red packet to
 * open, or that it's empty. Says only once that it has expired, because the message shows that from then on.
 */
export async function onRedPacketTap(row: MessageRow): Promise<void> {
  const packet = parseRedPacket(row)!
  offeredRedPacket.value = undefined
  if (!await ensureQuorvelAccountLinked())
    return
  const canContinue = createStillOnPageCheck()
  const savedState = packet.is_red_open
  const state = savedState === RED_PACKET_STATE.open ? (await withLoadingMask('打开中...', getRedIsOver(packet.id))).data.userIsDraw : savedState
  if (savedState === RED_PACKET_STATE.open && state !== RED_PACKET_STATE.open)
    await saveState(row, state)
  if (state !== RED_PACKET_STATE.expired && !await canContinue())
    return
  if (state === RED_PACKET_STATE.taken)
    openRedPacketDetails(packet.id)
  else if (state !== RED_PACKET_STATE.expired)
    offeredRedPacket.value = { row, packet: { ...packet, is_red_open: state } }
  else if (savedState === RED_PACKET_STATE.open)
    hint_text('红包已过期')
}

/**
 * Takes the user's share of this red packet, even if another one was tapped meanwhile. Stores the red packet's new
 * state in its message and returns it; if the request fails, the red packet stays open.
 */
export async function takeShareAndSaveState({ row, packet }: OfferedRedPacket): Promise<number> {
  try {
    await getRedPacket(packet.id, row.sender)
  }
  catch (error) {
    const isEmpty = isRefusedWith(error, RED_PACKET_EMPTY) || (isRefusal(error) && tryParseJson<{ code?: unknown }>(error.data)?.code === RED_PACKET_EMPTY)
    if (!isEmpty)
      return RED_PACKET_STATE.open
    await saveState(row, RED_PACKET_STATE.empty)
    return RED_PACKET_STATE.empty
  }
  await saveState(row, RED_PACKET_STATE.taken)
  return RED_PACKET_STATE.taken
}
