import { setFalias } from '@/api/friend'
import { setUserAlias } from '@/data/people/users'

/** Saves the user's own name for a friend, on the server and on this device. */
export async function saveRemark(uid: number, remark: string): Promise<void> {
  await setFalias(uid, remark)
  await setUserAlias(uid, remark)
}
