import type { MessageRow } from '../types'
import { readJson } from '@/common/json'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { editMessage } from '../messages/messages'

/** A red-packet message as the chat shows it, its content read */
export type RedPacketMessage = Pick<MessageRow, 'id' | 'messageId' | 'timestamp'> & { content: Record<string, unknown> }

declare module '@/frame/news' {
  interface News {
    /** A red packet was opened, or there is nothing left in it. */
    set_get_rob_obj: RedPacketMessage
  }
}

/** Keeps the state of a red packet with its message, then tells the chat. */
export async function set_get_rob(message: RedPacketMessage, db = database()): Promise<void> {
  const { id, messageId, timestamp } = message
  const text = JSON.stringify(message.content)
  await editMessage(id, { messageId, loading: 0, fail: 0, timestamp, createtime: timestamp, content: text }, db)
  raise('set_get_rob_obj', { ...message, content: readJson<Record<string, unknown>>(text)! })
}
