import type { Id } from '@/common/ids'
import type { ChatReference, MessageRow } from '@/data/types'
import { isNoResponseError } from '@/api/client'
import { revokeMsg } from '@/api/message'
import { deleteMessagesById, updateRecall } from '@/data/messages/messages'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

/** Deletes messages from this device only, and updates the open chat. */
export async function deleteMessagesLocally(rows: readonly MessageRow[], chat: ChatReference): Promise<void> {
  await deleteMessagesById(rows.map(({ id }) => id), chat)
  emitAppEvent('updateMessageList', { ...chat, changed: rows.map(({ messageId }) => messageId) })
}

/**
 * Recalls a message on all devices: one of the user's own, or any in a group that the user manages. It's marked as
 * recalled only after the server has confirmed.
 */
export async function recallMessage({ messageId, sender }: MessageRow, chat: ChatReference, action: Id): Promise<void> {
  const db = database()
  const requestRecall = () => revokeMsg(messageId, action, chat)
  // If the response got lost, the recall may have worked all the same. A second request finds out.
  await requestRecall().catch(error => isNoResponseError(error) ? requestRecall() : Promise.reject(error))
  const changed = await updateRecall(messageId, chat.type === 'group' ? ACTION.groupRecalled : ACTION.recalled, sender, db)
  emitAppEvent('updateMessageList', { ...chat, changed })
}
