import type * as contacts from '@/db/contactTables'
import type { RowOf } from '@/db/definition'
import type * as messages from '@/db/messageTables'

export type ChatKind = 'chat' | 'group' | 'system' | 'service' | 'interaction' | 'official'

/** Identifies a chat. The id alone isn't enough, because a user and a group may have the same one. */
export interface ChatReference {
  type: ChatKind
  id: number
}

export type MessageRow = RowOf<typeof messages.MessageTable>
export type NewMessage = Omit<MessageRow, 'id' | 'backMsg' | 'backFormat' | 'updatetime'>
export type ReplyRow = RowOf<typeof messages.ReplyTable>
export type ChatappendixRow = RowOf<typeof messages.ChatappendixTable>
export type DisturbRow = RowOf<typeof messages.DisturbTable>
export type ReadCountRow = RowOf<typeof messages.readCountTable>
export type FriendRequestRow = RowOf<typeof messages.NewTable>
export type CallRow = RowOf<typeof messages.CallTable>
export type MomentRow = RowOf<typeof messages.MomentTable>
export type CommentRow = RowOf<typeof messages.CommentTable>
export type MomentRecordRow = RowOf<typeof messages.MomentRecordTable>
export type UserRow = RowOf<typeof contacts.UserTable>
export type FriendRow = RowOf<typeof contacts.FriendTable>
export type ColleagueRow = RowOf<typeof contacts.BothTable>
export type MomentPermisionRow = RowOf<typeof contacts.MomentPermisionTable>
export type GroupRow = RowOf<typeof contacts.GroupTable>
export type MemberRow = RowOf<typeof contacts.MemeberTable>
export type GroupRobotRow = RowOf<typeof contacts.GroupRobotTable>
export type OfficialRow = RowOf<typeof contacts.OfficialTable>
export type OrganizationRow = RowOf<typeof contacts.OrganizationTable>
export type DepartmentRow = RowOf<typeof contacts.DepartmentTable>
export type DepartmentMemberRow = RowOf<typeof contacts.DepartmentMemberTable>
export type EmoticonRow = RowOf<typeof contacts.EmoticonTable>
export type EmoticonItemRow = RowOf<typeof contacts.EmoticonItemTable>

/** A message with its local file */
export type MessageWithFile = MessageRow & {
  Chatappendixsid: number | null
  Chatappendixsuuid: string | null
  Chatappendixscontent: string | null
}

type Prefixed = 'id' | 'messageId' | 'type' | 'action' | 'name' | 'alias' | 'sender' | 'receiver' | 'age' | 'timestamp' | 'createtime' | 'updatetime'

/** A chat with its latest message. The fields of the message are null if it isn't stored. */
export type ConversationRow = ReplyRow
  & { [Name in Prefixed as `Messages${Name}`]: MessageRow[Name] | null }
  & { [Name in Exclude<keyof MessageRow, Prefixed>]: MessageRow[Name] | null }
