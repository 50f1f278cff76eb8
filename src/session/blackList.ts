import { getBlackList as askServer } from '@/api/friend'
import { setOwned } from '@/store/cache'
import { useUser } from '@/store/user'

/** Keeps who the user blocked, and who blocked the user, for the pages that must know at once. */
export async function getBlackList(): Promise<void> {
  const { user } = useUser()
  if (!user)
    return
  const { myBlackList, friendBlackList } = (await askServer()).data
  const whole = myBlackList && friendBlackList
  setOwned('blacklist', user.id, whole ? myBlackList.map(({ id }) => id) : [])
  setOwned('blacklistedList', user.id, whole ? friendBlackList.map(({ id }) => id) : [])
}
