import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { GroupInfo, GroupMember } from '@/wire/group'
import { get_member_page } from '@/api/group'
import { replaceMembers } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { onAnyTableChanged } from '@/db/tableChanges'

const PAGE_SIZE = 200
const MAX_ATTEMPTS = 3
const loadingGroups = new Set<number>()

async function fetchAllMembers(id: Id, db: Database): Promise<GroupMember[]> {
  const members = new Map<number, GroupMember>()
  let total = 1
  for (let currentPage = 0; currentPage * PAGE_SIZE < total && !db.closed; currentPage++) {
    const { data } = await get_member_page({ id, name: '', currentPage, size: PAGE_SIZE }, true)
    data.content.forEach(member => members.set(member.uid, member))
    total = data.totalElements
  }
  return [...members.values()]
}

/** Loads all members of a group if `memberPage` lacks some, so that all names can be shown in the group's chat. */
export async function loadAllGroupMembers({ id, memberPage }: GroupInfo, db = database()): Promise<void> {
  const { totalElements = 0, content = [] } = memberPage ?? {}
  if (content.length >= totalElements || loadingGroups.has(id))
    return
  loadingGroups.add(id)
  // If members change while the pages are being fetched, all pages are fetched again.
  let changed = false
  const stopListening = onAnyTableChanged(tables => changed ||= tables.has('Members'))
  try {
    for (let tries = 1; tries <= MAX_ATTEMPTS; tries++) {
      changed = false
      const members = await fetchAllMembers(id, db)
      if (db.closed)
        return
      if (!changed || tries === MAX_ATTEMPTS)
        return await replaceMembers(id, members, db)
    }
  }
  finally {
    stopListening()
    loadingGroups.delete(id)
  }
}
