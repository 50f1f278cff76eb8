import type { Id } from '@/common/ids'
import { disbandGroup, quitGroup } from '@/api/group'
import { deleteGroupChatAfterLeaving } from '@/data/people/leaveGroup'
import { database } from '@/db/currentDatabase'
import { confirm, withLoadingMask } from '@/frame/overlays'
import { messageQueue } from '@/messaging/queues'

/**
 * Returns a function that asks for confirmation, leaves or disbands a group, and deletes its chat after the server has
 * accepted. That function returns false if the user cancels. Messages that are just being stored would bring the chat
 * back, so the deletion waits for them.
 */
const createLeaveAction = (question: string, confirmText: string, busy: string, request: (id: Id) => Promise<unknown>) => async (id: Id): Promise<boolean> => {
  if (!await confirm(question, { title: '提示', confirmText, danger: true }))
    return false
  const db = database()
  await withLoadingMask(busy, request(id).then(() => messageQueue(() => deleteGroupChatAfterLeaving(id, db))))
  return true
}

export const confirmAndLeaveGroup = createLeaveAction('确认退出群聊吗?退出后将不再接收群消息!', '退出群聊', '退出中...', quitGroup)
export const confirmAndDisbandGroup = createLeaveAction('确定解散群聊吗?解散后将无法找回!', '解散群聊', '解散中...', disbandGroup)
