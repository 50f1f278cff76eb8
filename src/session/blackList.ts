import type { Id } from '@/common/ids'
import type { UserRecord } from '@/wire/account'
import { shallowRef } from 'vue'
import { addBlackList, getBlackList as askServer, deleteBlackList } from '@/api/friend'
import { sameId } from '@/common/ids'
import { forgetAuthor } from '@/data/moments'
import { getOwned, setOwned } from '@/store/cache'
import { useUser } from '@/store/user'

/** Counts them; whoever shows what `isBlocked` says follows it. */
const changes = shallowRef(0)

function keepList(key: 'blacklist' | 'blacklistedList', owner: number, ids: number[]): void {
  setOwned(key, owner, ids)
  changes.value++
}

/** Keeps a list, unless this device has changed its own since it was asked for. */
function keeper(key: 'blacklist' | 'blacklistedList', owner: number) {
  const asKept = () => JSON.stringify(getOwned(key, owner))
  const before = asKept()
  return (people: UserRecord[]) => asKept() === before && keepList(key, owner, people.map(({ id }) => id))
}

/** Keeps who the user blocked, and who blocked the user, for the pages that must know at once. Answers the first. */
export async function getBlackList(): Promise<UserRecord[]> {
  const { user } = useUser()
  if (!user)
    return []
  const keep = { blacklist: keeper('blacklist', user.id), blacklistedList: keeper('blacklistedList', user.id) }
  // A list that isn't there is empty; the other one counts all the same.
  const { myBlackList = [], friendBlackList = [] } = (await askServer()).data
  keep.blacklist(myBlackList)
  keep.blacklistedList(friendBlackList)
  return myBlackList
}

const blockedBy = (me: number) => getOwned('blacklist', me) ?? []

/** Whether the user has blocked somebody */
export function isBlocked(id: Id): boolean {
  const { user } = useUser()
  void changes.value
  return !!user && blockedBy(user.id).some(one => sameId(one, id))
}

/** Blocks somebody, or lets them in again. */
export async function setBlocked(id: Id, blocked: boolean): Promise<void> {
  const me = useUser().user!.id
  await (blocked ? addBlackList(id) : deleteBlackList(id))
  const others = blockedBy(me).filter(one => !sameId(one, id))
  keepList('blacklist', me, blocked ? [...others, Number(id)] : others)
  if (blocked)
    await forgetAuthor(id)
}
