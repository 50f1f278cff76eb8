import type { Id } from '@/common/ids'
import type { UserRecord } from '@/wire/account'
import { shallowRef } from 'vue'
import { getBlackList as askServer } from '@/api/friend'
import { sameId } from '@/common/ids'
import { getItemOwnedBy, setItemWithOwner } from '@/store/cache'
import { useUser } from '@/store/user'

/** Increases when a list of blocked users is saved, so that computed values with `isBlockedByMe` are updated */
const changeCount = shallowRef(0)

function saveList(key: 'blacklist' | 'blacklistedList', owner: number, ids: number[]): void {
  setItemWithOwner(key, owner, ids)
  changeCount.value++
}

/**
 * Creates a function that saves a list fetched from the server, unless the saved list has changed since: the response
 * is outdated then. Call it before sending the request.
 */
function createListSaver(key: 'blacklist' | 'blacklistedList', owner: number) {
  const serializeSaved = () => JSON.stringify(getItemOwnedBy(key, owner))
  const before = serializeSaved()
  return (people: UserRecord[]) => serializeSaved() === before && saveList(key, owner, people.map(({ id }) => id))
}

/**
 * Fetches two lists from the server and saves them: the users that the signed-in user has blocked, and those that have
 * blocked the signed-in user. Returns the first list.
 */
export async function getBlackList(): Promise<UserRecord[]> {
  const { user } = useUser()
  if (!user)
    return []
  const save = { blacklist: createListSaver('blacklist', user.id), blacklistedList: createListSaver('blacklistedList', user.id) }
  // If the server leaves out one of the two lists of blocked users, that list counts as empty.
  const { myBlackList = [], friendBlackList = [] } = (await askServer()).data
  save.blacklist(myBlackList)
  save.blacklistedList(friendBlackList)
  return myBlackList
}

const blockedUsersOf = (me: number) => getItemOwnedBy('blacklist', me) ?? []

export function isBlockedByMe(id: Id): boolean {
  const { user } = useUser()
  void changeCount.value
  return !!user && blockedUsersOf(user.id).some(blockedId => sameId(blockedId, id))
}

/** Updates the saved list after the user `me` has blocked or unblocked somebody on the server. */
export function saveIsBlocked(me: number, id: Id, blocked: boolean): void {
  const others = blockedUsersOf(me).filter(blockedId => !sameId(blockedId, id))
  saveList('blacklist', me, blocked ? [...others, Number(id)] : others)
}
