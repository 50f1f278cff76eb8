import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import type { GroupInfo } from '@/wire/group'
import { getOwnGroup } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { loseGroup } from '@/data/people/forgetGroup'
import { findMember, joinGroupMember, refreshGroup, setMemberType } from '@/data/people/groups'
import { database } from '@/db/session'
import { useUser } from '@/store/user'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'

/** The user's own row is there, with the right rank, even if the first page of members lacks it. */
async function keepOwnRank({ id, uid, manageList = [] }: GroupInfo, db: Database): Promise<void> {
  const me = useUser().user!
  const type = sameId(uid, me.id) ? OWNER : manageList.some(({ uid }) => sameId(uid, me.id)) ? MANAGER : MEMBER
  const row = await findMember(me.id, id, db)
  if (!row)
    await joinGroupMember([{ groupId: id, uid: me.id, name: me.name, type, createtime: serverNow() }], id, db)
  else if (row.type !== type)
    await setMemberType(me.id, id, type, db)
}

/** Takes over what the server says of a group, and answers it; nothing when the user isn't in it. */
export async function fetchGroup(id: Id, db = database()): Promise<GroupInfo | undefined> {
  const { data } = await getOwnGroup(id)
  if (!data) {
    await loseGroup(id, db)
    return undefined
  }
  await refreshGroup(data, db)
  await keepOwnRank(data, db)
  return data
}
