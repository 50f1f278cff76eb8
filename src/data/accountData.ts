import type { NewRow, TableDefinition } from '@/db/definition'
import type { Database } from '@/db/engine'
import type { InitialAccountData } from '@/wire/account'
import * as contacts from '@/db/contactTables'
import { DisturbTable } from '@/db/messageTables'
import { clear, insert, insertNew } from '@/db/records'
import { database } from '@/db/session'
import { MUTED } from '@/wire/notification'

type Data = Partial<InitialAccountData>

/** A list that the server didn't send leaves its table as it is. */
async function replace<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[] | undefined, tx: Database): Promise<void> {
  if (!rows)
    return
  await clear(table, tx)
  await insert(table, rows, tx)
}

function mutedIds({ silentNotificationList = [] }: Data, type: number): Set<number> {
  return new Set(silentNotificationList.filter(one => Number(one.type) === type).map(({ targetId }) => Number(targetId)))
}

const marked = <Item extends { id: number }>(items: Item[], muted: Set<number>) =>
  items.map(item => ({ ...item, remove: 0, disturb: muted.has(Number(item.id)) }))

async function storePeople(data: Data, tx: Database): Promise<void> {
  const { friendList, bothList, contactList } = data
  const lists = [friendList, bothList, contactList].filter(people => people !== undefined)
  if (lists.length === 3)
    await clear(contacts.UserTable, tx)
  await insert(contacts.UserTable, marked(lists.flat(), mutedIds(data, MUTED.chat)), tx)
  await replace(contacts.FriendTable, friendList, tx)
  await replace(contacts.BothTable, bothList, tx)
  await replace(contacts.OrgRelationTable, contactList, tx)
}

async function storeOrganization({ organization }: Data, tx: Database): Promise<void> {
  const { departmentList = [], memberList = [], name: organizationName = '' } = organization ?? {}
  const names = new Map(departmentList.map(({ id, name }) => [id, name]))
  await replace(contacts.OrganizationTable, organization ? [{ id: organization.id, name: organizationName, remove: 0 }] : [], tx)
  await replace(contacts.DepartmentTable, departmentList.map(one => ({ ...one, parentId: one.parentId || 0, remove: 0 })), tx)
  await replace(contacts.DepartmentMemberTable, memberList.map(one => ({ ...one, departName: names.get(one.departmentId), organizationName, remove: 0 })), tx)
}

async function storeGroups(data: Data, tx: Database): Promise<void> {
  const { groupList = [] } = data
  await insert(contacts.GroupTable, marked(groupList, mutedIds(data, MUTED.group)), tx)
  await clear(contacts.MemeberTable, tx)
  // Of a member who is listed twice the first record counts.
  await insertNew(contacts.MemeberTable, groupList.flatMap(({ memberList = [] }) => memberList).map(one => ({ ...one, remove: 0 })), tx)
  await insert(contacts.GroupRobotTable, groupList.flatMap(({ robotList = [] }) => robotList).map(one => ({ ...one, remove: 0 })), tx)
}

async function storeOfficials(data: Data, tx: Database): Promise<void> {
  const { microServerList = [] } = data
  await insert(contacts.OfficialTable, marked(microServerList, mutedIds(data, MUTED.official)), tx)
  await insert(contacts.OfficialMenuTable, microServerList.flatMap(({ menuList = [] }) => menuList), tx)
}

async function storeEmoticons({ emoticonList = [] }: Data, tx: Database): Promise<void> {
  await insert(contacts.EmoticonTable, emoticonList.map(one => ({ ...one, remove: 0 })), tx)
  await insert(contacts.EmoticonItemTable, emoticonList.flatMap(({ itemList = [] }) => itemList), tx)
}

function permissions(ids: number[], type: 0 | 1, name: string): NewRow<typeof contacts.MomentPermisionTable>[] {
  return ids.map(targetId => ({ id: `${targetId}${type}`, targetId, type, name }))
}

/** Writes all that the server knows of the user's people, groups and accounts: wholly or not at all. */
export async function storeAccountData(data: Data, db = database()): Promise<void> {
  const { momentBlackedList = [], momentIgnoredList = [], silentNotificationList } = data
  await db.transaction(async (tx) => {
    await storePeople(data, tx)
    await storeOrganization(data, tx)
    await storeGroups(data, tx)
    await storeOfficials(data, tx)
    await storeEmoticons(data, tx)
    await insert(contacts.MomentPermisionTable, [...permissions(momentBlackedList, 0, 'Blacked'), ...permissions(momentIgnoredList, 1, 'Ignored')], tx)
    await replace(DisturbTable, silentNotificationList?.map(({ targetId, type }) => ({ targetId, type })), tx)
  })
}

/** Builds the contacts and the organisation anew, from a good answer of the server. */
export async function refreshOrg(data: Data, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await storePeople(data, tx)
    await storeOrganization(data, tx)
  })
}
