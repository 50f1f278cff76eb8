import type { Id } from '@/common/ids'
import { disbandGroup, quitGroup } from '@/api/group'
import { forgetGroup } from '@/data/people/forgetGroup'
import { database } from '@/db/session'
import { confirm, whileLoading } from '@/frame/overlays'

/** Both ask first, and take the chat off this device only once the server has agreed. They answer whether it is done. */
const parting = (question: string, confirmText: string, busy: string, part: (id: Id) => Promise<unknown>) => async (id: Id): Promise<boolean> => {
  if (!await confirm(question, { title: '提示', confirmText, danger: true }))
    return false
  const db = database()
  await whileLoading(busy, part(id).then(() => forgetGroup(id, db)))
  return true
}

export const leaveGroup = parting('确认退出群聊吗?退出后将不再接收群消息!', '退出群聊', '退出中...', quitGroup)
export const endGroup = parting('确定解散群聊吗?解散后将无法找回!', '解散群聊', '解散中...', disbandGroup)
