import { setFalias } from '@/api/friend'
import { setUserAlias } from '@/data/people/users'

/** Gives a friend a name of the user's own. */
export async function saveRemark(uid: number, remark: string): Promise<void> {
  await setFalias(uid, remark)
  await setUserAlias(uid, remark)
}
