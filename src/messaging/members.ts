import type { GroupInfo, GroupMember } from '@/wire/group'
import { get_member_page } from '@/api/group'
import { refreshGroup } from '@/data/people/groups'
import { database } from '@/db/session'

const PORTION = 200
const underWay = new Set<number>()

/** A group comes with its first members only. The others follow, so that each of them has a name in its chat. */
export async function completeMembers(group: GroupInfo, db = database()): Promise<void> {
  const { totalElements = 0, content = [] } = group.memberPage ?? {}
  if (content.length >= totalElements || underWay.has(group.id))
    return
  underWay.add(group.id)
  try {
    const members = new Map<number, GroupMember>()
    for (let currentPage = 0; currentPage * PORTION < totalElements && !db.closed; currentPage++) {
      const { data } = await get_member_page({ id: group.id, name: '', currentPage, size: PORTION }, true)
      data.content.forEach(member => members.set(member.uid, member))
    }
    if (!db.closed)
      await refreshGroup({ ...group, memberPage: { ...group.memberPage!, totalElements: members.size, content: [...members.values()] } }, db)
  }
  finally {
    underWay.delete(group.id)
  }
}
