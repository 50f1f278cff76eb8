import type { ColleagueRow, DepartmentMemberRow, FriendRow, MomentPermisionRow, UserRow } from '../types'
import type { Id } from '@/common/ids'
import type { UserRecord } from '@/wire/account'
import { markRaw } from 'vue'
import { containing, CONTAINS, IN_LIST, list } from '@/db/conditions'
import { BothTable, FriendTable, MomentPermisionTable, OrgRelationTable, UserTable } from '@/db/contactTables'
import { MomentTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/records'
import { database } from '@/db/session'
import { useUser } from '@/store/user'

/** Somebody whom the user knows; colleagues with a department that they work in */
export type Person = UserRow & { [Name in 'departmentId' | 'organizationName' | 'departName' | 'title']: DepartmentMemberRow[Name] | null }

const PEOPLE = `SELECT Users.*, departmentId, organizationName, departName, title
  FROM Users LEFT JOIN DepartmentMembers ON DepartmentMembers.uid = Users.id`
const EACH_ONCE = 'GROUP BY Users.id'

/** Former friends are found too. */
export async function findUser(id: Id, db = database()): Promise<Person | undefined> {
  const [person] = await db.all<Person>(`${PEOPLE} WHERE Users.id = ? ${EACH_ONCE}`, [Number(id)])
  return person
}

/** Friends and colleagues, or those with the given ids; with a keyword only those whose name or remark contains it. */
export function findFriends(keyword = '', ids?: Id[], db = database()): Promise<Person[]> {
  const who = ids ? `Users.id ${IN_LIST}` : 'Users.remove = ?'
  const named = keyword ? ` AND (Users.name ${CONTAINS} OR Users.alias ${CONTAINS})` : ''
  const pattern = containing(keyword)
  return db.all(`${PEOPLE} WHERE ${who}${named} ${EACH_ONCE}`, [ids ? list(ids.map(Number)) : 0, ...keyword ? [pattern, pattern] : []])
}

/** Friends may be colleagues too. */
export async function isFriend(id: Id, db = database()): Promise<boolean> {
  return !!(await selectFirst(FriendTable, { id }, db) ?? await selectFirst(BothTable, { id }, db))
}

export const findOnlyFris = (): Promise<FriendRow[]> => select(FriendTable)
export const findContacts = (): Promise<ColleagueRow[]> => select(OrgRelationTable)
export const findBoths = (): Promise<ColleagueRow[]> => select(BothTable)

/** Reads names and remarks into the store, where every name that is shown looks for them. */
export async function readAliases(db = database()): Promise<void> {
  const rows = await db.all<Pick<UserRow, 'id' | 'name' | 'alias' | 'remove'>>('SELECT id, name, alias, remove FROM Users')
  if (db.closed)
    return
  const user = useUser()
  user.names = markRaw(Object.fromEntries(rows.map(({ id, name }) => [id, name])))
  user.aliasMap = Object.fromEntries(rows.filter(({ alias, remove }) => alias && !remove).map(({ id, alias }) => [id, alias]))
}

export async function setUserAlias(id: Id, alias: string, db = database()): Promise<void> {
  await update(UserTable, { id }, { alias }, db)
}

export async function editUserNameMotto(id: Id, { name, motto }: Partial<Pick<UserRecord, 'name' | 'motto'>>, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    for (const table of [UserTable, FriendTable, OrgRelationTable, BothTable])
      await update(table, { id }, { name, motto }, tx)
  })
}

/** A colleague who becomes a friend stays a colleague. */
export async function insertFriend(user: UserRecord, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    const colleague = await selectFirst(OrgRelationTable, { id: user.id }, tx) ?? await selectFirst(BothTable, { id: user.id }, tx)
    const friend = { ...colleague, ...user, remove: 0, disturb: 0 }
    await insert(UserTable, [friend], tx)
    await insert(colleague ? BothTable : FriendTable, [friend], tx)
    await remove(OrgRelationTable, { id: user.id }, tx)
  })
}

/** Ends a friendship; who is a colleague too stays in the contacts. What was for friends only goes from this device, too. */
export async function deleteFriend(id: Id, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await remove(MomentTable, { uid: id }, tx)
    const colleague = await selectFirst(BothTable, { id }, tx)
    if (colleague) {
      await remove(BothTable, { id }, tx)
      await insert(OrgRelationTable, [colleague], tx)
    }
    else {
      await remove(FriendTable, { id }, tx)
      await update(UserTable, { id }, { remove: 1 }, tx)
    }
  })
}

export function getMomentByUser(targetId: Id, db = database()): Promise<MomentPermisionRow[]> {
  return select(MomentPermisionTable, { targetId }, db)
}

export async function addMomentByUser(rows: MomentPermisionRow[], db = database()): Promise<void> {
  await insert(MomentPermisionTable, rows, db)
}

export async function delMomentByUser(id: Id, db = database()): Promise<void> {
  await remove(MomentPermisionTable, { id }, db)
}
