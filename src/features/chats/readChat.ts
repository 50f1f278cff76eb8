import type { Id } from '@/common/ids'
import { createChatKey } from '@/data/chats/chatKind'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'
import { sendReadReceipts } from './receipts'

/** Marks a chat's messages as read when it's on screen, and sends read receipts. */
export async function markChatAsRead(peer: Id, action: Id): Promise<void> {
  const rows = await updateUnReads(peer, action)
  if (rows.length)
    sendReadReceipts(peer, action, rows)
  await setReplySymbols(createChatKey(peer, action))
}
