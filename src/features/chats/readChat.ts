import type { Id } from '@/common/ids'
import { createChatReference } from '@/data/chats/chatReference'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'
import { sendReadReceipts } from './receipts'

/** Marks the messages of the chat on screen as read, sends read receipts, and clears the chat's mentions. */
export async function markChatAsRead(peer: Id, action: Id): Promise<void> {
  const rows = await updateUnReads(peer, action)
  if (rows.length)
    sendReadReceipts(peer, action, rows)
  await setReplySymbols(createChatReference(peer, action))
}
