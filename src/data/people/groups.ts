import type { GroupRobotRow, GroupRow, MemberRow } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import type { MemberRecord, RobotRecord } from '@/wire/account'
import type { GroupInfo, MemberPage } from '@/wire/group'
import { sameId } from '@/common/ids'
import { containing, CONTAINS } from '@/db/conditions'
import { GroupRobotTable, GroupTable, MemeberTable } from '@/db/contactTables'
import { ReplyTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { ALL_MUTED, MANAGER, OWNER } from '@/wire/group'

/** The user's groups; with a keyword also those that they have left. */
export function findGroups(keyword = '', db = database()): Promise<GroupRow[]> {
  return keyword ? db.all(`SELECT * FROM Groups WHERE name ${CONTAINS}`, [containing(keyword)]) : select(GroupTable, { remove: 0 }, db)
}

export function findGroup(id: Id, db = database()): Promise<GroupRow | undefined> {
  return selectFirst(GroupTable, { id }, db)
}

/** Those of these groups that the user isn't known to be in */
export async function unknownAmong(ids: number[], db = database()): Promise<number[]> {
  const known = await select(GroupTable, { id: { in: ids }, remove: 0 }, db)
  return ids.filter(id => !known.some(group => group.id === id))
}

export function findMember(uid: Id, groupId: Id, db = database()): Promise<MemberRow | undefined> {
  return selectFirst(MemeberTable, { uid, groupId }, db)
}

/** "全员禁言" holds for all but those who lead the group. */
export async function isMutedIn(groupId: Id, db = database()): Promise<boolean> {
  const [group, own] = await Promise.all([findGroup(groupId, db), findMember(db.userId, groupId, db)])
  return group?.state === ALL_MUTED && !sameId(group.uid, db.userId) && own?.type !== MANAGER
}

/** Not by `id`: a row gets a new one whenever it is stored again. */
const BY_ARRIVAL = 'createtime, uid'

/** Managers, then the owner, then everybody else */
export function findMembers(groupId: Id, keyword = '', db = database()): Promise<MemberRow[]> {
  const named = keyword ? ` AND (name ${CONTAINS} OR alias ${CONTAINS})` : ''
  const pattern = containing(keyword)
  return db.all(`SELECT * FROM Members WHERE groupId = ?${named} ORDER BY type DESC, ${BY_ARRIVAL}`, [Number(groupId), ...keyword ? [pattern, pattern] : []])
}

/** Those whom a group's profile shows: the owner, the managers, then everybody else */
export function findFirstMembers(groupId: Id, limit: number, db = database()): Promise<MemberRow[]> {
  return db.all(`SELECT * FROM Members WHERE groupId = ? ORDER BY type <> 1, type <> 2, ${BY_ARRIVAL} LIMIT ?`, [Number(groupId), limit])
}

export async function countMembers(groupId: Id, db = database()): Promise<number> {
  const [{ count }] = await db.all<{ count: number }>('SELECT count(*) AS count FROM Members WHERE groupId = ?', [Number(groupId)])
  return count
}

/** The names that members chose for this group, by user id */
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

/** What the server has just told is there. */
export const current = <Item extends object>(items: Item[]) => items.map(item => ({ ...item, remove: 0 }))

/** All members of a group, as the server has told them */
export function setMembers(id: Id, members: MemberRecord[], db = database()): Promise<void> {
  return db.transaction(async (tx) => {
    await remove(MemeberTable, { groupId: id }, tx)
    await joinGroupMember(members, id, tx)
  })
}

/** The first page of a large group says nothing about the members that aren't on it. */
async function storePage(id: Id, { content, totalElements }: MemberPage, tx: Database): Promise<void> {
  if (totalElements === content.length)
    await setMembers(id, content, tx)
  else
    await joinGroupMember(content, id, tx)
}

/** Stores a group as the server tells it. Of a known one the members and robots are new, and it counts as current again. */
export async function insertGroup(group: GroupInfo, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const known = await update(GroupTable, { id: group.id }, { remove: 0 }, tx)
    if (!known)
      await insert(GroupTable, [{ allowjoin: 0, ...group, remove: 0, disturb: 0 }], tx)
    if (group.memberPage)
      await storePage(group.id, group.memberPage, tx)
    if (group.robotList)
      await refreshGroupRobot(group.id, group.robotList, tx)
  })
}

/** The user has left the group, or it has ended. */
export async function deleteGroup(id: Id, db = database()): Promise<void> {
  await update(GroupTable, { id }, { remove: 1 }, db)
}

/** Takes over all that the server says of a group; whether it is muted is the user's own business. */
export function refreshGroup(group: GroupInfo, db = database()): Promise<void> {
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

/** The former owner becomes a plain member. */
export async function editGroupLeader(id: Id, uid: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await update(GroupTable, { id }, { uid }, tx)
    await update(ReplyTable, { type: 'group', sender: id }, { uid }, tx)
    await update(MemeberTable, { groupId: id, type: OWNER }, { type: 0 }, tx)
    await update(MemeberTable, { groupId: id, uid }, { type: OWNER }, tx)
  })
}

/** 1 mutes all members. */
export async function setGroupDisabed(id: Id, state: 0 | 1, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await update(GroupTable, { id }, { state }, tx)
    await update(ReplyTable, { type: 'group', sender: id }, { state }, tx)
  })
}

/** 1 closes the group to new members. */
export async function setGroupAllowjoin(id: Id, allowjoin: 0 | 1, db = database()): Promise<void> {
  await update(GroupTable, { id }, { allowjoin }, db)
}

export async function joinGroupMember(members: MemberRecord[], groupId: Id, db = database()): Promise<void> {
  await insert(MemeberTable, current(members.map(member => ({ ...member, groupId }))), db)
}

/** Without a list all members go. */
export async function deleteGroupMember(groupId: Id, uids?: Id[], db = database()): Promise<void> {
  await remove(MemeberTable, uids ? { groupId, uid: { in: uids } } : { groupId }, db)
}

/** The name that a member goes by in the group */
export async function setMemberAlias(uid: Id, groupId: Id, alias: string, db = database()): Promise<void> {
  await update(MemeberTable, { uid, groupId }, { alias }, db)
}

/** 0 a member, 1 the owner, 2 a manager */
export async function setMemberType(uid: Id, groupId: Id, type: 0 | 1 | 2, db = database()): Promise<void> {
  await update(MemeberTable, { uid, groupId }, { type }, db)
}

export async function setAllMemberAlias(uid: Id, alias: string, db = database()): Promise<void> {
  await update(MemeberTable, { uid }, { alias }, db)
}

export async function insertRobot(robot: RobotRecord, db = database()): Promise<void> {
  await insert(GroupRobotTable, current([robot]), db)
}

export async function refreshGroupRobot(groupId: Id, robots: RobotRecord[], db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(GroupRobotTable, { groupId }, tx)
    await insert(GroupRobotTable, current(robots), tx)
  })
}

export async function deleteRobot(id: Id, db = database()): Promise<void> {
  await remove(GroupRobotTable, { id }, db)
}
