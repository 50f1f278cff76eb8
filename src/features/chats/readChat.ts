import type { Id } from '@/common/ids'
import { chatKey } from '@/data/chats/chatKind'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'
import { tellAuthors } from './receipts'

/** The user has a chat before his eyes: what others wrote there counts as read, and they are told. */
export async function readChat(peer: Id, action: Id): Promise<void> {
  const rows = await updateUnReads(peer, action)
  if (rows.length)
    tellAuthors(peer, action, rows)
  await setReplySymbols(chatKey(peer, action))
}
