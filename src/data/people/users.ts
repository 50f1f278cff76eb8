/*
 * Keeps the people the user knows in the local database. One table holds the details of everybody,
 * while three others sort people into friends, colleagues and those who are both. Becoming or
 * ceasing to be a friend moves a person between these three, in one transaction with the change to
 * the details. Lookups join the details with the departments, and a separate step copies names and
 * remarks into the store for the pages.
 */
import type { ColleagueRow, DepartmentMemberRow, FriendRow, MomentPermisionRow, UserRow } from '../types'
import type { Id } from '@/common/ids'
import type { UserRecord } from '@/wire/account'
import { markRaw } from 'vue'
import { CONTAINS, createLikePattern, IN_LIST, toJsonList } from '@/db/conditions'
import { BothTable, FriendTable, MomentPermisionTable, OrgRelationTable, UserTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { MomentTable } from '@/db/messageTables'
import { insert, remove, select, selectFirst, update } from '@/db/queries'
import { useUser } from '@/store/user'

/** A contact. The fields of the department are null unless the contact is a colleague. */
export type Contact = UserRow & { [Name in 'departmentId' | 'organizationName' | 'departName' | 'title']: DepartmentMemberRow[Name] | null }

const SELECT_CONTACTS = `SELECT Users.*, departmentId, organizationName, departName, title
  FROM Users LEFT JOIN DepartmentMembers ON DepartmentMembers.uid = Users.id`
/**
 * The join gives a row for each department of a person, so somebody in two departments would be
 * listed twice without this.
 */
const WITHOUT_DUPLICATES = 'GROUP BY Users.id'

/** Finds a contact by id, including former friends. */
export async function findUser(id: Id, db = database()): Promise<Contact | undefined> {
  const [person] = await db.all<Contact>(`${SELECT_CONTACTS} WHERE Users.id = ? ${WITHOUT_DUPLICATES}`, [Number(id)])
  return person
}

/** Friends and colleagues, or the users with these ids. With a keyword, only those whose name or remark contains it. */
export function findFriends(keyword = '', ids?: Id[], db = database()): Promise<Contact[]> {
  // With ids, `remove` isn't checked, so former friends are found as well.
  const userClause = ids ? `Users.id ${IN_LIST}` : 'Users.remove = ?'
  const keywordClause = keyword ? ` AND (Users.name ${CONTAINS} OR Users.alias ${CONTAINS})` : ''
  const pattern = createLikePattern(keyword)
  // The values follow the order of the placeholders: the id list or the 0 for `remove` first, then
  // the pattern twice, for name and remark.
  return db.all(`${SELECT_CONTACTS} WHERE ${userClause}${keywordClause} ${WITHOUT_DUPLICATES}`, [ids ? toJsonList(ids.map(Number)) : 0, ...keyword ? [pattern, pattern] : []])
}

/**
 * Somebody found only in `OrgRelationTable` is a colleague but no friend, so the answer is false.
 */
export async function isFriend(id: Id, db = database()): Promise<boolean> {
  return !!(await selectFirst(FriendTable, { id }, db) ?? await selectFirst(BothTable, { id }, db))
}

export const findOnlyFris = (): Promise<FriendRow[]> => select(FriendTable)
export const findContacts = (): Promise<ColleagueRow[]> => select(OrgRelationTable)
export const findBoths = (): Promise<ColleagueRow[]> => select(BothTable)

/** Loads all names and remarks into the store, from which pages read them. */
export async function loadContactNamesIntoStore(db = database()): Promise<void> {
  const rows = await db.all<Pick<UserRow, 'id' | 'name' | 'alias' | 'remove'>>('SELECT id, name, alias, remove FROM Users')
  // The database may have been closed while the query ran; its names must then not overwrite what
  // the store holds.
  if (db.closed)
    return
  const user = useUser()
  // The names include those of former friends, whose old messages may still need them. `markRaw`
  // spares Vue from making this large object reactive, so a changed name shows only when the whole
  // object is replaced.
  user.names = markRaw(Object.fromEntries(rows.map(({ id, name }) => [id, name])))
  user.aliasMap = Object.fromEntries(rows.filter(({ alias, remove }) => alias && !remove).map(({ id, alias }) => [id, alias]))
}

export async function setUserAlias(id: Id, alias: string, db = database()): Promise<void> {
  await update(UserTable, { id }, { alias }, db)
}

export async function editUserNameMotto(id: Id, { name, motto }: Partial<Pick<UserRecord, 'name' | 'motto'>>, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    // A person has a row in the user table and can have another in one of the other three, so all
    // are updated together.
    for (const table of [UserTable, FriendTable, OrgRelationTable, BothTable])
      await update(table, { id }, { name, motto }, tx)
  })
}

/** Saves a new friend, who may already be a colleague. */
export async function insertFriend(user: UserRecord, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    // Must be read before the row in `OrgRelationTable` is deleted below. The second lookup covers
    // somebody who is already both, so that saving again keeps them there.
    const colleague = await selectFirst(OrgRelationTable, { id: user.id }, tx) ?? await selectFirst(BothTable, { id: user.id }, tx)
    // Later spreads win: new details replace the colleague's, and fields that only the colleague's
    // row has are kept.
    const friend = { ...colleague, ...user, remove: 0, disturb: 0 }
    await insert(UserTable, [friend], tx)
    await insert(colleague ? BothTable : FriendTable, [friend], tx)
    await remove(OrgRelationTable, { id: user.id }, tx)
  })
}

/** Ends a friendship in the database and deletes the friend's moments. A colleague stays in the contacts. */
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
      // The row stays, marked as removed, so that `findUser` still finds the former friend.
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

/**
 * Matches the `id` of the permission row, not `targetId` as `getMomentByUser` does.
 */
export async function delMomentByUser(id: Id, db = database()): Promise<void> {
  await remove(MomentPermisionTable, { id }, db)
}
