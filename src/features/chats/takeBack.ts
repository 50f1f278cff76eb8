import type { Id } from '@/common/ids'
import type { ChatKey, MessageRow } from '@/data/types'
import { isUnanswered } from '@/api/client'
import { revokeMsg } from '@/api/message'
import { deleteMessages, updateRecall } from '@/data/messages/messages'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'

/** Takes messages off this device; the others keep theirs. */
export async function removeMessages(rows: readonly MessageRow[], chat: ChatKey): Promise<void> {
  await deleteMessages(rows.map(({ id }) => id), chat)
  raise('updateMessageList', { ...chat, changed: rows.map(({ messageId }) => messageId) })
}

/** Takes an own message back everywhere: only what the server has taken back is gone for the others. */
export async function recallMessage({ messageId, sender }: MessageRow, chat: ChatKey, action: Id): Promise<void> {
  const db = database()
  const take = () => revokeMsg(messageId, action, chat)
  // The others may have lost it all the same: the second answer tells.
  await take().catch(error => isUnanswered(error) ? take() : Promise.reject(error))
  const changed = await updateRecall(messageId, chat.type === 'group' ? ACTION.groupRecalled : ACTION.recalled, sender, db)
  raise('updateMessageList', { ...chat, changed })
}
