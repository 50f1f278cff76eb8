import type { GroupRobotRow, GroupRow, MemberRow } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import type { MemberRecord, RobotRecord } from '@/wire/account'
import type { GroupInfo, GroupRole, MemberPage } from '@/wire/group'
import { sameId } from '@/common/ids'
import { CONTAINS, createLikePattern } from '@/db/conditions'
import { GroupRobotTable, GroupTable, MemeberTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { ReplyTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/queries'
import { ALL_MUTED, MANAGER, OWNER } from '@/wire/group'

/** Returns the user's groups; with a keyword, all groups whose name contains it, even those that the user has left. */
export function findGroups(keyword = '', db = database()): Promise<GroupRow[]> {
  return keyword ? db.all(`SELECT * FROM Groups WHERE name ${CONTAINS}`, [createLikePattern(keyword)]) : select(GroupTable, { remove: 0 }, db)
}

export function findGroup(id: Id, db = database()): Promise<GroupRow | undefined> {
  return selectFirst(GroupTable, { id }, db)
}

/** Returns those of the ids whose group isn't stored, or was left by the user. */
export async function filterUnjoinedGroupIds(ids: number[], db = database()): Promise<number[]> {
  const ownGroups = await select(GroupTable, { id: { in: ids }, remove: 0 }, db)
  return ids.filter(id => !ownGroups.some(group => group.id === id))
}

export function findMember(uid: Id, groupId: Id, db = database()): Promise<MemberRow | undefined> {
  return selectFirst(MemeberTable, { uid, groupId }, db)
}

/** Whether the user can't write in a group because "全员禁言" (mute all) is on. The owner and managers still can. */
export async function isSilencedByMuteAll(groupId: Id, db = database()): Promise<boolean> {
  const [group, membership] = await Promise.all([findGroup(groupId, db), findMember(db.userId, groupId, db)])
  return group?.state === ALL_MUTED && !sameId(group.uid, db.userId) && membership?.type !== MANAGER
}

/** Sorts members by the time they joined, not by `id`, which changes whenever a row is saved again. */
const BY_ARRIVAL = 'createtime, uid'

/** Returns members in the order managers, owner, others; with a keyword, only those whose name contains it. */
export function findMembers(groupId: Id, keyword = '', db = database()): Promise<MemberRow[]> {
  const keywordClause = keyword ? ` AND (name ${CONTAINS} OR alias ${CONTAINS})` : ''
  const pattern = createLikePattern(keyword)
  return db.all(`SELECT * FROM Members WHERE groupId = ?${keywordClause} ORDER BY type DESC, ${BY_ARRIVAL}`, [Number(groupId), ...keyword ? [pattern, pattern] : []])
}

/** Returns at most `limit` members, in the order owner, managers, others, for the group's profile. */
export function findMembersOwnerFirst(groupId: Id, limit: number, db = database()): Promise<MemberRow[]> {
  return db.all(`SELECT * FROM Members WHERE groupId = ? ORDER BY type <> 1, type <> 2, ${BY_ARRIVAL} LIMIT ?`, [Number(groupId), limit])
}

export async function countMembers(groupId: Id, db = database()): Promise<number> {
  const [{ count }] = await db.all<{ count: number }>('SELECT count(*) AS count FROM Members WHERE groupId = ?', [Number(groupId)])
  return count
}

/** The members' nicknames in the group, by user id */
export async function findMemberAliases(groupId: Id, db = database()): Promise<Record<string, string>> {
  const rows = await db.all<Pick<MemberRow, 'uid' | 'alias'>>(`SELECT uid, alias FROM Members WHERE groupId = ? AND alias <> ''`, [Number(groupId)])
  return Object.fromEntries(rows.map(({ uid, alias }) => [uid, alias]))
}

export function findRobot(id: Id, groupId: Id, db = database()): Promise<GroupRobotRow | undefined> {
  return selectFirst(GroupRobotTable, { id, groupId }, db)
}

export function findRobots(groupId: Id, db = database()): Promise<GroupRobotRow[]> {
  return select(GroupRobotTable, { groupId }, db)
}

/** Adds `remove: 0` (not removed) to records from the server, which lack this column of the local tables. */
export const markNotRemoved = <Item extends object>(items: Item[]) => items.map(item => ({ ...item, remove: 0 }))

export function replaceMembers(id: Id, members: MemberRecord[], db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    await remove(MemeberTable, { groupId: id }, tx)
    await joinGroupMember(members, id, tx)
  })
}

/** Saves the first page of a group's members. Deletes other stored members only if this page contains all members. */
async function storeFirstMembers(id: Id, { content, totalElements }: MemberPage, tx: Database): Promise<void> {
  if (totalElements === content.length)
    await replaceMembers(id, content, tx)
  else
    await joinGroupMember(content, id, tx)
}

/** Saves a joined group. If it is stored already, only updates its members and robots and reactivates it. */
export async function insertGroup(group: GroupInfo, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const isStored = await update(GroupTable, { id: group.id }, { remove: 0 }, tx)
    if (!isStored)
      await insert(GroupTable, [{ allowjoin: 0, ...group, remove: 0, disturb: 0 }], tx)
    if (group.memberPage)
      await storeFirstMembers(group.id, group.memberPage, tx)
    if (group.robotList)
      await refreshGroupRobot(group.id, group.robotList, tx)
  })
}

/** Marks a group as left or disbanded. */
export async function deleteGroup(id: Id, db = database()): Promise<void> {
  await update(GroupTable, { id }, { remove: 1 }, db)
}

/** Saves a group fetched from the server and replaces the stored data, except whether the user has muted the group. */
export function saveFetchedGroup(group: GroupInfo, db = database()): Promise<void> {
  const { id, uid, name, notice = '', state = 0, allowjoin = 0 } = group
  return db.transaction(async (tx) => {
    await insertGroup(group, tx)
    await update(GroupTable, { id }, { uid, name, notice, state, allowjoin }, tx)
  })
}

export async function editGroupName(id: Id, name: string, db = database()): Promise<void> {
  await update(GroupTable, { id }, { name }, db)
}

export async function editGroupNotice(id: Id, notice: string, db = database()): Promise<void> {
  await update(GroupTable, { id }, { notice }, db)
}

/** Makes a member the owner; the previous owner becomes an ordinary member. */
export async function editGroupLeader(id: Id, uid: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await update(GroupTable, { id }, { uid }, tx)
    await update(ReplyTable, { type: 'group', sender: id }, { uid }, tx)
    await update(MemeberTable, { groupId: id, type: OWNER }, { type: 0 }, tx)
    await update(MemeberTable, { groupId: id, uid }, { type: OWNER }, tx)
  })
}

/** Sets whether only the owner and managers can write in a group (1) or all members (0). */
export async function setGroupDisabed(id: Id, state: 0 | 1, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await update(GroupTable, { id }, { state }, tx)
    await update(ReplyTable, { type: 'group', sender: id }, { state }, tx)
  })
}

/** Sets whether a group accepts new members. Despite its name, `allowjoin` is 1 if the group doesn't. */
export async function setGroupAllowjoin(id: Id, allowjoin: 0 | 1, db = database()): Promise<void> {
  await update(GroupTable, { id }, { allowjoin }, db)
}

export async function joinGroupMember(members: MemberRecord[], groupId: Id, db = database()): Promise<void> {
  await insert(MemeberTable, markNotRemoved(members.map(member => ({ ...member, groupId }))), db)
}

/** Deletes members of a group from the database; without `uids`, all of them. */
export async function deleteGroupMember(groupId: Id, uids?: Id[], db = database()): Promise<void> {
  await remove(MemeberTable, uids ? { groupId, uid: { in: uids } } : { groupId }, db)
}

/** Sets a member's nickname in the group. */
export async function setMemberAlias(uid: Id, groupId: Id, alias: string, db = database()): Promise<void> {
  await update(MemeberTable, { uid, groupId }, { alias }, db)
}

export async function setMemberType(uid: Id, groupId: Id, type: GroupRole, db = database()): Promise<void> {
  await update(MemeberTable, { uid, groupId }, { type }, db)
}

export async function setAllMemberAlias(uid: Id, alias: string, db = database()): Promise<void> {
  await update(MemeberTable, { uid }, { alias }, db)
}

export async function insertRobot(robot: RobotRecord, db = database()): Promise<void> {
  await insert(GroupRobotTable, markNotRemoved([robot]), db)
}

export async function refreshGroupRobot(groupId: Id, robots: RobotRecord[], db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(GroupRobotTable, { groupId }, tx)
    await insert(GroupRobotTable, markNotRemoved(robots), tx)
  })
}

export async function deleteRobot(id: Id, db = database()): Promise<void> {
  await remove(GroupRobotTable, { id }, db)
}
