import type { Id } from '@/common/ids'
import * as server from '@/api/group'
import * as kept from '@/data/people/groups'
import { database } from '@/db/currentDatabase'

/** Changes to a group. Each goes to the server first, which notifies the other members, then to the local database. */

export async function renameGroup(id: Id, name: string): Promise<void> {
  const db = database()
  await server.editGroupName(id, name)
  await kept.editGroupName(id, name, db)
}

export async function saveGroupNotice(id: Id, notice: string): Promise<void> {
  const db = database()
  await server.editGroupNotice(id, notice)
  await kept.editGroupNotice(id, notice, db)
}

/** Saves the user's own name in the group. */
export async function saveOwnAlias(id: Id, alias: string): Promise<void> {
  const db = database()
  await server.setMyFalias(id, alias)
  await kept.setMemberAlias(db.userId, id, alias, db)
}

/** Allows or forbids members to invite others. */
export async function setInvitationsAllowed(id: Id, open: boolean): Promise<void> {
  const db = database()
  await (open ? server.allowed : server.notAllowed)(id)
  await kept.setGroupAllowjoin(id, open ? 0 : 1, db)
}

/** Mutes the group, so that only its owner and managers can write, or unmutes it. */
export async function setGroupMuted(id: Id, silent: boolean): Promise<void> {
  const db = database()
  await (silent ? server.forbidden : server.unforbidden)(id)
  await kept.setGroupDisabed(id, silent ? 1 : 0, db)
}

export async function removeMembers(id: Id, uids: Id[]): Promise<void> {
  const db = database()
  await server.removeGroupMember(id, uids)
  await kept.deleteGroupMember(id, uids, db)
}
