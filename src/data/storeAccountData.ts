import type { Database } from '@/db/database'
import type { RowInput, TableDefinition } from '@/db/definition'
import type { InitialAccountData, MemberRecord } from '@/wire/account'
import { IN_LIST, toJsonList } from '@/db/conditions'
import * as contacts from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { DisturbTable } from '@/db/messageTables'
import { select, syncRows } from '@/db/queries'
import { MUTE_TYPE } from '@/wire/notification'
import { markNotRemoved } from './people/groups'

type Data = Partial<InitialAccountData>

/** Replaces all rows of a table. Does nothing if `rows` is undefined, because the server hasn't sent this list. */
async function replace<Table extends TableDefinition>(table: Table, rows: RowInput<Table>[] | undefined, tx: Database): Promise<void> {
  if (rows)
    await syncRows(table, rows, 'delete', tx)
}

function mutedIds({ silentNotificationList = [] }: Data, type: number): Set<number> {
  return new Set(silentNotificationList.filter(one => Number(one.type) === type).map(({ targetId }) => Number(targetId)))
}

const withMuteState = <Item extends { id: number }>(items: Item[], muted: Set<number>) =>
  items.map(item => ({ ...item, remove: 0, disturb: muted.has(Number(item.id)) }))

/**
 * Marks chats as ended if their friend or group is missing in the server's list, but keeps their messages. Reactivates
 * ended chats whose friend or group is in the list again.
 */
async function updateEndedChats(table: 'Users' | 'Groups', type: 'chat' | 'group', ids: number[], tx: Database): Promise<void> {
  const changed = await tx.all<{ id: number, remove: number }>(`SELECT id, remove FROM ${table} WHERE (remove = 1) = (id ${IN_LIST})`, [toJsonList(ids)])
  for (const remove of [0, 1]) {
    const changedIds = toJsonList(changed.filter(one => (one.remove === 1) === (remove === 0)).map(({ id }) => id))
    if (changedIds === '[]')
      continue
    await tx.run(`UPDATE ${table} SET remove = ? WHERE id ${IN_LIST}`, [remove, changedIds])
    await tx.run(`UPDATE Replys SET remove = ? WHERE type = ? AND sender ${IN_LIST}`, [remove, type, changedIds])
  }
}

async function storePeople(data: Data, tx: Database): Promise<void> {
  const { friendList, bothList, contactList } = data
  const lists = [friendList, bothList, contactList].filter(people => people !== undefined)
  const people = withMuteState(lists.flat(), mutedIds(data, MUTE_TYPE.chat))
  if (lists.length === 3)
    await updateEndedChats('Users', 'chat', people.map(({ id }) => Number(id)), tx)
  await syncRows(contacts.UserTable, people, 'keep', tx)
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

/** Drops duplicate members and keeps the first record. */
function withoutDuplicates(members: MemberRecord[]): MemberRecord[] {
  const seenKeys = new Set<string>()
  return members.filter(({ groupId, uid }) => !seenKeys.has(`${groupId} ${uid}`) && seenKeys.add(`${groupId} ${uid}`))
}

async function storeGroups(data: Data, tx: Database): Promise<void> {
  const { groupList } = data
  if (!groupList)
    return
  await updateEndedChats('Groups', 'group', groupList.map(({ id }) => Number(id)), tx)
  await syncRows(contacts.GroupTable, withMuteState(groupList, mutedIds(data, MUTE_TYPE.group)), 'keep', tx)
  // If the server has left out the members of any group, all stored members stay.
  const otherRows = groupList.every(({ memberList }) => memberList) ? 'delete' : 'keep'
  await syncRows(contacts.MemeberTable, markNotRemoved(withoutDuplicates(groupList.flatMap(({ memberList = [] }) => memberList))), otherRows, tx)
  await syncRows(contacts.GroupRobotTable, markNotRemoved(groupList.flatMap(({ robotList = [] }) => robotList)), otherRows, tx)
}

async function storeOfficials(data: Data, tx: Database): Promise<void> {
  const { microServerList } = data
  await replace(contacts.OfficialTable, microServerList && withMuteState(microServerList, mutedIds(data, MUTE_TYPE.official)), tx)
  await replace(contacts.OfficialMenuTable, microServerList?.flatMap(({ menuList = [] }) => menuList), tx)
}

async function storeEmoticons({ emoticonList = [] }: Data, tx: Database): Promise<void> {
  await syncRows(contacts.EmoticonTable, markNotRemoved(emoticonList), 'keep', tx)
  await syncRows(contacts.EmoticonItemTable, emoticonList.flatMap(({ itemList = [] }) => itemList), 'keep', tx)
}

/** Saves the list of muted chats and mutes or unmutes the chats in the chat list to match. */
async function storeMuted(data: Data, tx: Database): Promise<void> {
  await replace(DisturbTable, data.silentNotificationList?.map(({ targetId, type }) => ({ targetId, type })), tx)
  const kinds = Object.keys(MUTE_TYPE) as (keyof typeof MUTE_TYPE)[]
  for (const type of kinds) {
    const ids = [...mutedIds(data, MUTE_TYPE[type])]
    // All notices of a kind are in one chat, so any entry for this kind mutes that chat, whatever its `targetId`.
    const [isMuted, muted] = ['system', 'service', 'interaction'].includes(type) ? ['?', Number(ids.length > 0)] : [`(sender ${IN_LIST})`, toJsonList(ids)]
    const needsChange = `type = ? AND (disturb = 1) <> ${isMuted}`
    if ((await tx.all(`SELECT id FROM Replys WHERE ${needsChange} LIMIT 1`, [type, muted])).length)
      await tx.run(`UPDATE Replys SET disturb = (disturb <> 1) WHERE ${needsChange}`, [type, muted])
  }
}

function permissions(ids: number[], type: 0 | 1, name: string): RowInput<typeof contacts.MomentPermisionTable>[] {
  return ids.map(targetId => ({ id: `${targetId}${type}`, targetId, type, name }))
}

/** Uses the stored mute list if the server hasn't sent one. */
async function withMuteList(data: Data, tx: Database): Promise<Data> {
  return { ...data, silentNotificationList: data.silentNotificationList ?? await select(DisturbTable, {}, tx) }
}

/**
 * Stores contacts, groups, official accounts and emoticons in one transaction. Returns false and stores nothing if
 * `isOutdated` returns true, because there are newer local changes.
 */
export async function storeAccountData(data: Data, db = database(), isOutdated = () => false): Promise<boolean> {
  const { momentBlackedList, momentIgnoredList } = data
  return db.transaction(async (tx) => {
    if (isOutdated())
      return false
    const completeData = await withMuteList(data, tx)
    await storePeople(completeData, tx)
    await storeOrganization(completeData, tx)
    await storeGroups(completeData, tx)
    await storeOfficials(completeData, tx)
    await storeEmoticons(completeData, tx)
    await replace(contacts.MomentPermisionTable, momentBlackedList && momentIgnoredList && [...permissions(momentBlackedList, 0, 'Blacked'), ...permissions(momentIgnoredList, 1, 'Ignored')], tx)
    await storeMuted(completeData, tx)
    return true
  })
}

/** Replaces the stored contacts and organisation with the server's data. */
export async function refreshOrg(data: Data, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await storePeople(await withMuteList(data, tx), tx)
    await storeOrganization(data, tx)
  })
}
