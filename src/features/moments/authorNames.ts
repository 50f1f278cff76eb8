import { reactive } from 'vue'
import { FindUserById } from '@/api/friend'
import { findFriends } from '@/data/people/users'
import { useUser } from '@/store/user'

/**
 * Names of people who aren't the user's contacts but comment on moments of friends, by user id. Each is requested once.
 */
const namesOfStrangers = reactive(new Map<number, string>())
const requested = new Set<number>()

async function loadName(uid: number): Promise<void> {
  requested.add(uid)
  try {
    const { data } = await FindUserById(uid)
    namesOfStrangers.set(uid, data?.name ?? '')
  }
  catch {
    requested.delete(uid)
  }
}

export type NamesById = Map<number, string>

/**
 * Returns the names of those users who are contacts, by user id: the user's own remark, otherwise the contact's name.
 */
export async function findContactNames(uids: number[], db?: Parameters<typeof findFriends>[2]): Promise<NamesById> {
  const people = await findFriends('', [...new Set(uids)], db)
  return new Map(people.map(({ id, name, alias }) => [id, alias || name]))
}

/**
 * Returns a user's name. If it isn't known yet, returns an empty text and requests the name; templates display it as
 * soon as it arrives.
 */
export function getOrFetchAuthorName(names: NamesById, uid: number): string {
  const { user } = useUser()
  if (uid === user?.id)
    return user.name
  const authorName = names.get(uid) ?? namesOfStrangers.get(uid)
  if (authorName === undefined && !requested.has(uid))
    loadName(uid)
  return authorName ?? ''
}
