import type { Id } from '@/common/ids'
import { disbandGroup, quitGroup } from '@/api/group'
import { deleteGroupChat } from '@/data/people/leaveGroup'
import { database } from '@/db/currentDatabase'
import { confirm, withLoadingMask } from '@/frame/overlays'

/**
 * Creates a function that asks for confirmation, leaves a group, and deletes its chat after the server has accepted. It
 * returns whether the group was left.
 */
const createLeaveAction = (question: string, confirmText: string, busy: string, request: (id: Id) => Promise<unknown>) => async (id: Id): Promise<boolean> => {
  if (!await confirm(question, { title: '提示', confirmText, danger: true }))
    return false
  const db = database()
  await withLoadingMask(busy, request(id).then(() => deleteGroupChat(id, db)))
  return true
}

export const leaveGroup = createLeaveAction('确认退出群聊吗?退出后将不再接收群消息!', '退出群聊', '退出中...', quitGroup)
export const disbandOwnGroup = createLeaveAction('确定解散群聊吗?解散后将无法找回!', '解散群聊', '解散中...', disbandGroup)
