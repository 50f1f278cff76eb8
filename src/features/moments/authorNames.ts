import { reactive } from 'vue'
import { FindUserById } from '@/api/friend'
import { findFriends } from '@/data/people/users'
import { useUser } from '@/store/user'

/** Names of people who aren't contacts but comment on moments of friends; each is requested once. */
const strangers = reactive(new Map<number, string>())
const requested = new Set<number>()

async function loadName(uid: number): Promise<void> {
  requested.add(uid)
  try {
    const { data } = await FindUserById(uid)
    strangers.set(uid, data?.name ?? '')
  }
  catch {
    requested.delete(uid)
  }
}

export type NamesById = Map<number, string>

/** Returns the names of contacts by user id, preferring the user's own remarks. */
export async function loadContactNames(uids: number[], db?: Parameters<typeof findFriends>[2]): Promise<NamesById> {
  const people = await findFriends('', [...new Set(uids)], db)
  return new Map(people.map(({ id, name, alias }) => [id, alias || name]))
}

export function authorNameOf(names: NamesById, uid: number): string {
  const { user } = useUser()
  if (uid === user?.id)
    return user.name
  const known = names.get(uid) ?? strangers.get(uid)
  if (known === undefined && !requested.has(uid))
    loadName(uid)
  return known ?? ''
}
