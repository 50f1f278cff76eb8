import { setFalias } from '@/api/friend'
import { editReply, updateReply } from '@/data/conversations'
import { setUserAlias } from '@/data/users'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { useUser } from '@/store/user'

/** Shows a friend under the name that the server has taken for them. */
export async function keepRemark(uid: number, remark: string): Promise<void> {
  await database().transaction(async (tx) => {
    await setUserAlias(uid, remark, tx)
    await editReply({ type: 'chat', sender: uid }, { alias: remark }, tx)
  })
  const user = useUser()
  user.aliasMap = { ...user.aliasMap, [uid]: remark }
  await updateReply()
  raise('refreshUser', uid)
}

export async function saveRemark(uid: number, remark: string): Promise<void> {
  await setFalias(uid, remark)
  await keepRemark(uid, remark)
}
