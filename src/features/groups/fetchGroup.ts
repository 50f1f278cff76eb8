import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { GroupInfo } from '@/wire/group'
import { getOwnGroup } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { findMember, joinGroupMember, setMemberType, updateGroupFromServer } from '@/data/people/groups'
import { endGroupChat } from '@/data/people/leaveGroup'
import { database } from '@/db/currentDatabase'
import { useUser } from '@/store/user'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'

/** Saves the user's own role in the group, because the first page of members may not contain it. */
async function saveOwnRole({ id, uid, manageList = [] }: GroupInfo, db: Database): Promise<void> {
  const me = useUser().user!
  const type = sameId(uid, me.id) ? OWNER : manageList.some(({ uid }) => sameId(uid, me.id)) ? MANAGER : MEMBER
  const row = await findMember(me.id, id, db)
  if (!row)
    await joinGroupMember([{ groupId: id, uid: me.id, name: me.name, type, createtime: serverNow() }], id, db)
  else if (row.type !== type)
    await setMemberType(me.id, id, type, db)
}

/** Loads a group from the server and stores it. Returns undefined if the user isn't in the group any more. */
export async function fetchGroup(id: Id, db = database()): Promise<GroupInfo | undefined> {
  const { data } = await getOwnGroup(id)
  if (!data) {
    await endGroupChat(id, db)
    return undefined
  }
  await updateGroupFromServer(data, db)
  await saveOwnRole(data, db)
  return data
}
