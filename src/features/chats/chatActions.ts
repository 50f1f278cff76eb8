import type { ChatListRow } from '@/data/chats/conversations'
import { deleteReply, setTop } from '@/data/chats/conversations'
import { deleteMessage } from '@/data/messages/messages'
import { updateUnReads } from '@/data/messages/readReceipts'
import { database } from '@/db/currentDatabase'
import { confirm } from '@/frame/overlays'

async function togglePin({ sender, type, top }: ChatListRow): Promise<void> {
  await setTop(sender, type, top === 1 ? 0 : 1)
}

/** Marks the chat as read on this device only: sends no read receipts and keeps mentions. */
async function markRead({ sender, action }: ChatListRow): Promise<void> {
  await updateUnReads(sender, action)
}

/**
 * After confirmation, removes a chat from the list and deletes its messages on this device. The contact or group stays,
 * and its next message shows the chat again.
 */
async function deleteChat({ sender, action }: ChatListRow): Promise<void> {
  if (!await confirm('您确定要删除该消息记录吗?', { title: '提示', confirmText: '删除', danger: true }))
    return
  await database().transaction(async (tx) => {
    await deleteReply(sender, action, tx)
    await deleteMessage(sender, action, tx)
  })
}

/** What the items of a chat's menu do. An item's `id` is the index in this list. */
const ACTIONS = [togglePin, markRead, deleteChat]

export const runChatMenuAction = (item: { id: number }, row: ChatListRow): Promise<void> => ACTIONS[item.id](row)
