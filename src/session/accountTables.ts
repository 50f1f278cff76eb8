/*
 * Turns the server's account data into rows for each table, without writing anything itself.
 * `tablesOf` takes the nested answer apart: members, robots, menus and emoticon items leave their
 * parents and become flat lists of their own. On the way, rows get what the server sends
 * separately or not at all, such as the mute state, department names and the `remove` mark.
 */
import type { InitialAccountData } from '@/api/account'
import type { TableDefinition } from '@/db/definition'
import { sameId } from '@/common/ids'
import { BothTable, DepartmentMemberTable, DepartmentTable, EmoticonItemTable, EmoticonTable, FriendTable, GroupRobotTable, GroupTable, MemeberTable, MomentPermisionTable, OfficialMenuTable, OfficialTable, OrganizationTable, OrgRelationTable, UserTable } from '@/db/contactTables'
import { DisturbTable } from '@/db/messageTables'

/** The rows may hold more than the table has columns. */
export type TableRows = [table: TableDefinition, rows: object[]]

/**
 * These are compared with the `type` of a mute entry. They keep a user, a group and an official
 * account with the same id apart.
 */
const MUTED_USER = 1
const MUTED_GROUP = 2
const MUTED_OFFICIAL = 4

/** Where a member stands twice in a group, the first one counts. */
function onceEach<T extends { uid: number, groupId: number }>(members: T[]): T[] {
  // The space in the key keeps pairs apart: group 1 with user 23 gives "1 23", group 12 with user
  // 3 gives "12 3". Without it, both would be "123".
  const known = new Set<string>()
  return members.filter(({ uid, groupId }) => {
    const key = `${groupId} ${uid}`
    // `add` returns the set, which is truthy, so a new key passes the filter and is remembered in
    // the same step.
    return !known.has(key) && known.add(key)
  })
}

/**
 * `remove` comes after the spread, so 0 replaces any value that the record brought along.
 */
const current = <T extends object>(record: T) => ({ ...record, remove: 0 })

/**
 * The type becomes the last digit of the id: target 12 gives 120 for type 0 and 121 for type 1.
 * One target can therefore have both rules without a clash.
 */
const momentRule = (type: 0 | 1, name: string) => (targetId: number) => ({ id: Number(`${targetId}${type}`), type, targetId, name })

/** The rows of an account's contacts, groups, official accounts, emoticons and organisation */
export function tablesOf(data: Partial<InitialAccountData>): TableRows[] {
  // A list missing from the answer counts as empty, so its table is still in the result, with no
  // rows.
  const { friendList = [], bothList = [], contactList = [], groupList = [], microServerList = [], emoticonList = [] } = data
  const { organization, silentNotificationList = [], momentBlackedList = [], momentIgnoredList = [] } = data

  // Builds the muted set once per type, then marks each record. Ids are compared as text, so 5 and
  // "5" match, and `disturb` is false rather than absent for those not muted.
  const withMutes = (type: number) => {
    const muted = new Set(silentNotificationList.filter(mute => sameId(mute.type, type)).map(mute => String(mute.targetId)))
    return <T extends { id: number }>(record: T) => ({ ...current(record), disturb: muted.has(String(record.id)) })
  }
  const departments = organization?.departmentList ?? []
  const departmentNames = new Map(departments.map(({ id, name }) => [String(id), name]))

  // Somebody in several of the three lists gives several user rows. A department without a parent
  // gets `parentId` 0, and a member whose department isn't listed gets no `departName`.
  return [
    [MomentPermisionTable, [...momentBlackedList.map(momentRule(0, 'Blacked')), ...momentIgnoredList.map(momentRule(1, 'Ignored'))]],
    [UserTable, [...friendList, ...bothList, ...contactList].map(withMutes(MUTED_USER))],
    [FriendTable, friendList],
    [OrgRelationTable, contactList],
    [BothTable, bothList],
    [GroupTable, groupList.map(withMutes(MUTED_GROUP))],
    [MemeberTable, onceEach(groupList.flatMap(group => group.memberList ?? [])).map(current)],
    [GroupRobotTable, groupList.flatMap(group => group.robotList ?? []).map(current)],
    [EmoticonTable, emoticonList.map(current)],
    [EmoticonItemTable, emoticonList.flatMap(emoticon => emoticon.itemList ?? [])],
    [OfficialTable, microServerList.map(withMutes(MUTED_OFFICIAL))],
    [OfficialMenuTable, microServerList.flatMap(official => official.menuList ?? [])],
    [OrganizationTable, organization ? [current(organization)] : []],
    [DepartmentTable, departments.map(department => ({ ...current(department), parentId: department.parentId || 0 }))],
    [DepartmentMemberTable, (organization?.memberList ?? []).map(member => ({
      ...current(member),
      departName: departmentNames.get(String(member.departmentId)),
      organizationName: departments.length ? organization!.name : undefined,
    }))],
    [DisturbTable, silentNotificationList],
  ]
}
