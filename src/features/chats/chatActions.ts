import type { ListedChat } from '@/data/chats/conversations'
import { deleteReply, setTop } from '@/data/chats/conversations'
import { deleteMessage } from '@/data/messages/messages'
import { updateUnReads } from '@/data/messages/readReceipts'
import { database } from '@/db/session'
import { confirm } from '@/frame/overlays'

async function togglePin({ sender, type, top }: ListedChat): Promise<void> {
  await setTop(sender, type, top === 1 ? 0 : 1)
}

/** Only on this device: no read receipts leave, and a mention stays marked. */
async function markRead({ sender, action }: ListedChat): Promise<void> {
  await updateUnReads(sender, action)
}

/** The friendship, the group or the subscription stays, and the next message brings the chat back. */
async function deleteChat({ sender, action }: ListedChat): Promise<void> {
  if (!await confirm('您确定要删除该消息记录吗?', { title: '提示', confirmText: '删除', danger: true }))
    return
  await database().transaction(async (tx) => {
    await deleteReply(sender, action, tx)
    await deleteMessage(sender, action, tx)
  })
}

/** In the order of the menu */
const ACTIONS = [togglePin, markRead, deleteChat]

export const runChatAction = (item: { id: number }, row: ListedChat): Promise<void> => ACTIONS[item.id](row)
