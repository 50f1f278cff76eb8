import type { MessageRow } from '../types'
import { tryParseJson } from '@/common/json'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { updateMessageRow } from '../messages/messages'

/** A red-packet message with its parsed content */
export type RedPacketMessage = Pick<MessageRow, 'id' | 'messageId' | 'timestamp'> & { content: Record<string, unknown> }

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A red packet was opened, or is empty now. */
    set_get_rob_obj: RedPacketMessage
  }
}

/** Saves the state of a red packet and updates the open chat. */
export async function set_get_rob(message: RedPacketMessage, db = database()): Promise<void> {
  const { id, messageId, timestamp } = message
  const text = JSON.stringify(message.content)
  await updateMessageRow(id, { messageId, loading: 0, fail: 0, timestamp, createtime: timestamp, content: text }, db)
  emitAppEvent('set_get_rob_obj', { ...message, content: tryParseJson<Record<string, unknown>>(text)! })
}
