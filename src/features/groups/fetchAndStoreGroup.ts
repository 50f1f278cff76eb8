import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { GroupInfo } from '@/wire/group'
import { getGroupWithOwnMembership } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { findMember, joinGroupMember, saveFetchedGroup, setMemberType } from '@/data/people/groups'
import { markGroupChatEnded } from '@/data/people/leaveGroup'
import { database } from '@/db/currentDatabase'
import { useUser } from '@/store/user'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'

/** Saves the user's own role in the group, because the first page of members may not contain the user. */
async function saveOwnRole({ id, uid, manageList = [] }: GroupInfo, db: Database): Promise<void> {
  const me = useUser().user!
  const type = sameId(uid, me.id) ? OWNER : manageList.some(({ uid }) => sameId(uid, me.id)) ? MANAGER : MEMBER
  const row = await findMember(me.id, id, db)
  if (!row)
    await joinGroupMember([{ groupId: id, uid: me.id, name: me.name, type, createtime: serverNow() }], id, db)
  else if (row.type !== type)
    await setMemberType(me.id, id, type, db)
}

/**
 * Loads a group from the server and stores it. If the user isn't a member any more, marks the group's chat as ended and
 * returns undefined.
 */
export async function fetchAndStoreGroup(id: Id, db = database()): Promise<GroupInfo | undefined> {
  const { data } = await getGroupWithOwnMembership(id)
  if (!data) {
    await markGroupChatEnded(id, db)
    return undefined
  }
  await saveFetchedGroup(data, db)
  await saveOwnRole(data, db)
  return data
}
