import type { Id } from '@/common/ids'
import type { UserRecord } from '@/wire/account'
import { shallowRef } from 'vue'
import { addBlackList, getBlackList as askServer, deleteBlackList } from '@/api/friend'
import { sameId } from '@/common/ids'
import { deleteMomentsOf } from '@/data/moments'
import { getItemOwnedBy, setItemOwnedBy } from '@/store/cache'
import { useUser } from '@/store/user'

/** Triggers updates of what displays `isBlocked`. */
const changeCount = shallowRef(0)

function saveList(key: 'blacklist' | 'blacklistedList', owner: number, ids: number[]): void {
  setItemOwnedBy(key, owner, ids)
  changeCount.value++
}

/** Creates a function that saves a fetched list, unless it has been changed on this device meanwhile. */
function createListSaver(key: 'blacklist' | 'blacklistedList', owner: number) {
  const serializeSaved = () => JSON.stringify(getItemOwnedBy(key, owner))
  const before = serializeSaved()
  return (people: UserRecord[]) => serializeSaved() === before && saveList(key, owner, people.map(({ id }) => id))
}

/** Fetches whom the user has blocked and who has blocked the user, saves both lists and returns the first. */
export async function getBlackList(): Promise<UserRecord[]> {
  const { user } = useUser()
  if (!user)
    return []
  const save = { blacklist: createListSaver('blacklist', user.id), blacklistedList: createListSaver('blacklistedList', user.id) }
  // If a list is missing, the other one is still valid.
  const { myBlackList = [], friendBlackList = [] } = (await askServer()).data
  save.blacklist(myBlackList)
  save.blacklistedList(friendBlackList)
  return myBlackList
}

const blockedUsersOf = (me: number) => getItemOwnedBy('blacklist', me) ?? []

/** Whether the signed-in user has blocked this user */
export function isBlocked(id: Id): boolean {
  const { user } = useUser()
  void changeCount.value
  return !!user && blockedUsersOf(user.id).some(one => sameId(one, id))
}

/** Blocks or unblocks a user. */
export async function setBlocked(id: Id, blocked: boolean): Promise<void> {
  const me = useUser().user!.id
  await (blocked ? addBlackList(id) : deleteBlackList(id))
  const others = blockedUsersOf(me).filter(one => !sameId(one, id))
  saveList('blacklist', me, blocked ? [...others, Number(id)] : others)
  if (blocked)
    await deleteMomentsOf(id)
}
