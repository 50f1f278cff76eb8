import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import type { GroupInfo, GroupMember } from '@/wire/group'
import { get_member_page } from '@/api/group'
import { setMembers } from '@/data/people/groups'
import { database } from '@/db/session'
import { onWritten } from '@/db/written'

const PORTION = 200
const MOST_TRIES = 3
const underWay = new Set<number>()

async function fetchAll(id: Id, db: Database): Promise<GroupMember[]> {
  const members = new Map<number, GroupMember>()
  let total = 1
  for (let currentPage = 0; currentPage * PORTION < total && !db.closed; currentPage++) {
    const { data } = await get_member_page({ id, name: '', currentPage, size: PORTION }, true)
    data.content.forEach(member => members.set(member.uid, member))
    total = data.totalElements
  }
  return [...members.values()]
}

/** A group comes with its first members only. The others follow, so that each of them has a name in its chat. */
export async function completeMembers({ id, memberPage }: GroupInfo, db = database()): Promise<void> {
  const { totalElements = 0, content = [] } = memberPage ?? {}
  if (content.length >= totalElements || underWay.has(id))
    return
  underWay.add(id)
  // Somebody may come, go or change his name while they are on their way, which takes a while.
  let changed = false
  const unheard = onWritten(tables => changed ||= tables.has('Members'))
  try {
    for (let tries = 1; tries <= MOST_TRIES; tries++) {
      changed = false
      const members = await fetchAll(id, db)
      if (db.closed)
        return
      if (!changed || tries === MOST_TRIES)
        return await setMembers(id, members, db)
    }
  }
  finally {
    unheard()
    underWay.delete(id)
  }
}
