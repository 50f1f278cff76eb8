import type { Id } from '@/common/ids'
import type { ChatKey, MessageRow } from '@/data/types'
import { isUnanswered } from '@/api/client'
import { revokeMsg } from '@/api/message'
import { deleteMessages, updateRecall } from '@/data/messages/messages'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

/** Deletes messages from this device only. */
export async function removeMessages(rows: readonly MessageRow[], chat: ChatKey): Promise<void> {
  await deleteMessages(rows.map(({ id }) => id), chat)
  emitAppEvent('updateMessageList', { ...chat, changed: rows.map(({ messageId }) => messageId) })
}

/** Recalls one of the user's messages on all devices. It's marked as recalled only after the server has confirmed. */
export async function recallMessage({ messageId, sender }: MessageRow, chat: ChatKey, action: Id): Promise<void> {
  const db = database()
  const requestRecall = () => revokeMsg(messageId, action, chat)
  // Without a response the recall may have worked all the same: a second request finds out.
  await requestRecall().catch(error => isUnanswered(error) ? requestRecall() : Promise.reject(error))
  const changed = await updateRecall(messageId, chat.type === 'group' ? ACTION.groupRecalled : ACTION.recalled, sender, db)
  emitAppEvent('updateMessageList', { ...chat, changed })
}
