/*
 * Gathers the table definitions of the other modules into one ordered list and derives the type of
 * their names. The type comes from the modules and not from the list, so the compiler accepts the
 * name of an exported table even if the list lacks it.
 */
import type { TableDefinition } from './definition'
import * as contacts from './contactTables'
import { InboxTable } from './inboxTable'
import * as messages from './messageTables'

/** All tables of a user's database, in the order of creation */
export const initTable: TableDefinition[] = [
  contacts.EmoticonTable,
  contacts.EmoticonItemTable,
  contacts.GroupTable,
  contacts.MemeberTable,
  contacts.GroupRobotTable,
  messages.ReplyTable,
  messages.MessageTable,
  messages.ChatappendixTable,
  messages.DisturbTable,
  messages.readCountTable,
  contacts.OfficialTable,
  contacts.OfficialMenuTable,
  contacts.OrganizationTable,
  contacts.DepartmentTable,
  contacts.DepartmentMemberTable,
  contacts.UserTable,
  contacts.FriendTable,
  contacts.OrgRelationTable,
  contacts.BothTable,
  contacts.MomentPermisionTable,
  messages.NewTable,
  messages.CallTable,
  messages.MomentTable,
  messages.CommentTable,
  messages.MomentRecordTable,
  InboxTable,
]

/**
 * Extract drops exports that aren't tables, such as the SQL text `CHAT_OF_MESSAGE`.
 */
type Defined<Definitions> = Extract<Definitions[keyof Definitions], TableDefinition>['name']

export type TableName = Defined<typeof contacts> | Defined<typeof messages> | typeof InboxTable.name
