import { reactive } from 'vue'
import { FindUserById } from '@/api/friend'
import { findFriends } from '@/data/people/users'
import { useUser } from '@/store/user'

/** Under a friend's moment write people whom the user doesn't know. Their names are asked for once. */
const strangers = reactive(new Map<number, string>())
const asked = new Set<number>()

async function ask(uid: number): Promise<void> {
  asked.add(uid)
  try {
    const { data } = await FindUserById(uid)
    strangers.set(uid, data?.name ?? '')
  }
  catch {
    asked.delete(uid)
  }
}

export type Names = Map<number, string>

/** Names as the user knows them: the remark, else the name */
export async function readNames(uids: number[], db?: Parameters<typeof findFriends>[2]): Promise<Names> {
  const people = await findFriends('', [...new Set(uids)], db)
  return new Map(people.map(({ id, name, alias }) => [id, alias || name]))
}

export function nameIn(names: Names, uid: number): string {
  const { user } = useUser()
  if (uid === user?.id)
    return user.name
  const known = names.get(uid) ?? strangers.get(uid)
  if (known === undefined && !asked.has(uid))
    ask(uid)
  return known ?? ''
}
