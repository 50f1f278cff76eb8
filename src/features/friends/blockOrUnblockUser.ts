import type { Id } from '@/common/ids'
import { addBlackList, deleteBlackList } from '@/api/friend'
import { deleteMomentsAfterBlocking } from '@/data/moments'
import { saveIsBlocked } from '@/session/blackList'
import { useUser } from '@/store/user'

/** Blocks or unblocks a user on the server. Blocking also deletes that user's moments from this device. */
export async function blockOrUnblockUser(id: Id, blocked: boolean): Promise<void> {
  const me = useUser().user!.id
  await (blocked ? addBlackList(id) : deleteBlackList(id))
  saveIsBlocked(me, id, blocked)
  if (blocked)
    await deleteMomentsAfterBlocking(id)
}
