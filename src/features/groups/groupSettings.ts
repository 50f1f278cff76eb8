import type { Id } from '@/common/ids'
import * as groupApi from '@/api/group'
import * as storedGroups from '@/data/people/groups'
import { database } from '@/db/currentDatabase'

/** Changes to a group. Each goes to the server first, which notifies the other members, then to the local database. */

export async function renameGroup(id: Id, name: string): Promise<void> {
  const db = database()
  await groupApi.editGroupName(id, name)
  await storedGroups.editGroupName(id, name, db)
}

export async function saveGroupNotice(id: Id, notice: string): Promise<void> {
  const db = database()
  await groupApi.editGroupNotice(id, notice)
  await storedGroups.editGroupNotice(id, notice, db)
}

/** Saves the name that the user has in this group. */
export async function saveOwnAlias(id: Id, alias: string): Promise<void> {
  const db = database()
  await groupApi.setMyFalias(id, alias)
  await storedGroups.setMemberAlias(db.userId, id, alias, db)
}

/** Opens or closes the group for new members. While it's closed, not even the owner can add anybody. */
export async function setJoiningAllowed(id: Id, open: boolean): Promise<void> {
  const db = database()
  await (open ? groupApi.allowed : groupApi.notAllowed)(id)
  await storedGroups.setGroupAllowjoin(id, open ? 0 : 1, db)
}

/** Mutes all members, so that only the owner and managers can write, or unmutes them. */
export async function setAllMembersMuted(id: Id, muted: boolean): Promise<void> {
  const db = database()
  await (muted ? groupApi.forbidden : groupApi.unforbidden)(id)
  await storedGroups.setGroupDisabed(id, muted ? 1 : 0, db)
}

export async function removeMembers(id: Id, uids: Id[]): Promise<void> {
  const db = database()
  await groupApi.removeGroupMember(id, uids)
  await storedGroups.deleteGroupMember(id, uids, db)
}
