import type { NewRow, TableDefinition } from '@/db/definition'
import type { Database } from '@/db/engine'
import type { InitialAccountData, MemberRecord } from '@/wire/account'
import { IN_LIST, list } from '@/db/conditions'
import * as contacts from '@/db/contactTables'
import { DisturbTable } from '@/db/messageTables'
import { align, select } from '@/db/records'
import { database } from '@/db/session'
import { MUTED } from '@/wire/notification'
import { current } from './people/groups'

type Data = Partial<InitialAccountData>

/** A list that the server didn't send leaves its table as it is. */
async function replace<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[] | undefined, tx: Database): Promise<void> {
  if (rows)
    await align(table, rows, 'go', tx)
}

function mutedIds({ silentNotificationList = [] }: Data, type: number): Set<number> {
  return new Set(silentNotificationList.filter(one => Number(one.type) === type).map(({ targetId }) => Number(targetId)))
}

const marked = <Item extends { id: number }>(items: Item[], muted: Set<number>) =>
  items.map(item => ({ ...item, remove: 0, disturb: muted.has(Number(item.id)) }))

/**
 * Chats with those whom the user has lost elsewhere stay to be read, under their names; those whom the user has again
 * can be written to again.
 */
async function endAndRevive(table: 'Users' | 'Groups', type: 'chat' | 'group', ids: number[], tx: Database): Promise<void> {
  const moved = await tx.all<{ id: number, remove: number }>(`SELECT id, remove FROM ${table} WHERE (remove = 1) = (id ${IN_LIST})`, [list(ids)])
  for (const remove of [0, 1]) {
    const theirs = list(moved.filter(one => (one.remove === 1) === (remove === 0)).map(({ id }) => id))
    if (theirs === '[]')
      continue
    await tx.run(`UPDATE ${table} SET remove = ? WHERE id ${IN_LIST}`, [remove, theirs])
    await tx.run(`UPDATE Replys SET remove = ? WHERE type = ? AND sender ${IN_LIST}`, [remove, type, theirs])
  }
}

async function storePeople(data: Data, tx: Database): Promise<void> {
  const { friendList, bothList, contactList } = data
  const lists = [friendList, bothList, contactList].filter(people => people !== undefined)
  const people = marked(lists.flat(), mutedIds(data, MUTED.chat))
  if (lists.length === 3)
    await endAndRevive('Users', 'chat', people.map(({ id }) => Number(id)), tx)
  await align(contacts.UserTable, people, 'stay', tx)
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

/** Of a member who is listed twice the first record counts. */
function eachOnce(members: MemberRecord[]): MemberRecord[] {
  const known = new Set<string>()
  return members.filter(({ groupId, uid }) => !known.has(`${groupId} ${uid}`) && known.add(`${groupId} ${uid}`))
}

async function storeGroups(data: Data, tx: Database): Promise<void> {
  const { groupList } = data
  if (!groupList)
    return
  await endAndRevive('Groups', 'group', groupList.map(({ id }) => Number(id)), tx)
  await align(contacts.GroupTable, marked(groupList, mutedIds(data, MUTED.group)), 'stay', tx)
  // A group that comes without its members keeps those that are known.
  const others = groupList.every(({ memberList }) => memberList) ? 'go' : 'stay'
  await align(contacts.MemeberTable, current(eachOnce(groupList.flatMap(({ memberList = [] }) => memberList))), others, tx)
  await align(contacts.GroupRobotTable, current(groupList.flatMap(({ robotList = [] }) => robotList)), others, tx)
}

async function storeOfficials(data: Data, tx: Database): Promise<void> {
  const { microServerList } = data
  await replace(contacts.OfficialTable, microServerList && marked(microServerList, mutedIds(data, MUTED.official)), tx)
  await replace(contacts.OfficialMenuTable, microServerList?.flatMap(({ menuList = [] }) => menuList), tx)
}

async function storeEmoticons({ emoticonList = [] }: Data, tx: Database): Promise<void> {
  await align(contacts.EmoticonTable, current(emoticonList), 'stay', tx)
  await align(contacts.EmoticonItemTable, emoticonList.flatMap(({ itemList = [] }) => itemList), 'stay', tx)
}

/** Chats sound or keep silent as the list of the muted says. */
async function storeMuted(data: Data, tx: Database): Promise<void> {
  await replace(DisturbTable, data.silentNotificationList?.map(({ targetId, type }) => ({ targetId, type })), tx)
  const kinds = Object.keys(MUTED) as (keyof typeof MUTED)[]
  for (const type of kinds) {
    const ids = [...mutedIds(data, MUTED[type])]
    // All notices of a kind are muted together, whatever their source is called.
    const [isMuted, muted] = ['system', 'service', 'interaction'].includes(type) ? ['?', Number(ids.length > 0)] : [`(sender ${IN_LIST})`, list(ids)]
    const wrong = `type = ? AND (disturb = 1) <> ${isMuted}`
    if ((await tx.all(`SELECT id FROM Replys WHERE ${wrong} LIMIT 1`, [type, muted])).length)
      await tx.run(`UPDATE Replys SET disturb = (disturb <> 1) WHERE ${wrong}`, [type, muted])
  }
}

function permissions(ids: number[], type: 0 | 1, name: string): NewRow<typeof contacts.MomentPermisionTable>[] {
  return ids.map(targetId => ({ id: `${targetId}${type}`, targetId, type, name }))
}

/** Without a list of the muted everybody stays as muted as before. */
async function withMuted(data: Data, tx: Database): Promise<Data> {
  return { ...data, silentNotificationList: data.silentNotificationList ?? await select(DisturbTable, {}, tx) }
}

/**
 * Writes what the server knows of the user's people, groups and accounts: wholly or not at all.
 * An answer that is outdated by the time it can be written changes nothing; false then.
 */
export async function storeAccountData(data: Data, db = database(), isOutdated = () => false): Promise<boolean> {
  const { momentBlackedList, momentIgnoredList } = data
  return db.transaction(async (tx) => {
    if (isOutdated())
      return false
    const whole = await withMuted(data, tx)
    await storePeople(whole, tx)
    await storeOrganization(whole, tx)
    await storeGroups(whole, tx)
    await storeOfficials(whole, tx)
    await storeEmoticons(whole, tx)
    await replace(contacts.MomentPermisionTable, momentBlackedList && momentIgnoredList && [...permissions(momentBlackedList, 0, 'Blacked'), ...permissions(momentIgnoredList, 1, 'Ignored')], tx)
    await storeMuted(whole, tx)
    return true
  })
}

/** Builds the contacts and the organisation anew, from a good answer of the server. */
export async function refreshOrg(data: Data, db = database()): Promise<void> {
  await db.transaction(async (tx) => {
    await storePeople(await withMuted(data, tx), tx)
    await storeOrganization(data, tx)
  })
}
