import type { Id } from '@/common/ids'
import * as server from '@/api/group'
import * as kept from '@/data/people/groups'
import { database } from '@/db/session'

/** What members decide about a group: at the server first, which tells the others, then here. */

export async function renameGroup(id: Id, name: string): Promise<void> {
  const db = database()
  await server.editGroupName(id, name)
  await kept.editGroupName(id, name, db)
}

export async function announce(id: Id, notice: string): Promise<void> {
  const db = database()
  await server.editGroupNotice(id, notice)
  await kept.editGroupNotice(id, notice, db)
}

/** The name that the user goes by in the group */
export async function saveOwnAlias(id: Id, alias: string): Promise<void> {
  const db = database()
  await server.setMyFalias(id, alias)
  await kept.setMemberAlias(db.userId, id, alias, db)
}

/** Lets members take others in, or nobody any more. */
export async function openGroup(id: Id, open: boolean): Promise<void> {
  const db = database()
  await (open ? server.allowed : server.notAllowed)(id)
  await kept.setGroupAllowjoin(id, open ? 0 : 1, db)
}

/** Lets only those write who lead the group, or everybody again. */
export async function silenceGroup(id: Id, silent: boolean): Promise<void> {
  const db = database()
  await (silent ? server.forbidden : server.unforbidden)(id)
  await kept.setGroupDisabed(id, silent ? 1 : 0, db)
}

export async function removeMembers(id: Id, uids: Id[]): Promise<void> {
  const db = database()
  await server.removeGroupMember(id, uids)
  await kept.deleteGroupMember(id, uids, db)
}
