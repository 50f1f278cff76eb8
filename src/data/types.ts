import type { Id } from '@/common/ids'
import type * as contacts from '@/db/contactTables'
import type { RowOf } from '@/db/definition'
import type * as messages from '@/db/messageTables'

/** What the channel and the backlog deliver, and what the user's own messages are built from */
export interface SocketPacket {
  /** "client_bind" when the server confirms a connection, with `code` "200" */
  key?: string
  code?: string
  id?: Id | null
  action: Id
  sender: Id
  receiver: Id
  /** In a group the author; what else it means depends on the action. */
  extra?: Id | null
  /** JSON text of a `MessageTitle` */
  title?: string | null
  content?: string | null
  format?: Id | null
  /** Server time in milliseconds; the backlog calls it `createTime`. */
  timestamp?: Id | null
  createTime?: Id | null
  /** 0: a call that was missed */
  state?: Id | null
  uuid?: string
  age?: number
  callTime?: string
  /** Set by those who build packets on this device */
  isLocal?: 0 | 1
  unread?: 0 | 1
  loading?: 0 | 1
  fail?: 0 | 1 | 2 | 3
  appendixId?: number
}

export interface MessageTitle {
  name?: string
  userType?: string
  /** Server id of the quoted message */
  qt?: number
  robotAt?: number[]
  age?: number
}

export type ChatKind = 'chat' | 'group' | 'system' | 'service' | 'interaction' | 'official'

/** User 12 and group 12 are two chats. */
export interface ChatKey {
  type: ChatKind
  id: number
}

export type MessageRow = RowOf<typeof messages.MessageTable>
export type NewMessage = Omit<MessageRow, 'id' | 'backMsg' | 'backFormat' | 'updatetime'>
export type ReplyRow = RowOf<typeof messages.ReplyTable>
export type ChatappendixRow = RowOf<typeof messages.ChatappendixTable>
export type DisturbRow = RowOf<typeof messages.DisturbTable>
export type ReadCountRow = RowOf<typeof messages.readCountTable>
export type NewRow = RowOf<typeof messages.NewTable>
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

/** A message with the local file that was sent with it */
export type MessageWithFile = MessageRow & {
  Chatappendixsid: number | null
  Chatappendixsuuid: string | null
  Chatappendixscontent: string | null
}

type Prefixed = 'id' | 'messageId' | 'type' | 'action' | 'name' | 'alias' | 'sender' | 'receiver' | 'age' | 'timestamp' | 'createtime' | 'updatetime'

/** A chat of the conversation list with its latest message, whose fields are null when it isn't stored */
export type ConversationRow = ReplyRow
  & { [Name in Prefixed as `Messages${Name}`]: MessageRow[Name] | null }
  & { [Name in Exclude<keyof MessageRow, Prefixed>]: MessageRow[Name] | null }
