import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { flag, id, list, number, optional, record, text } from '@/common/schema'
import { groupRecord, memberRecord } from './account'

/** The roles of group members, stored as their `type` */
export const MEMBER = 0
export const OWNER = 1
export const MANAGER = 2
export type GroupRole = typeof MEMBER | typeof OWNER | typeof MANAGER
export const MAX_GROUP_MANAGERS = 30
/** The `state` of a muted group, in which only the owner and managers can write */
export const ALL_MUTED = 1

/**
 * A group member. `name` is the nickname in this group, or else the user's own name; `type`: 0 member, 1 owner, 2
 * manager
 */
export const groupMember = record({
  ...memberRecord.entries,
  id,
  type: number,
})
export type GroupMember = Infer<typeof groupMember>

export const memberPage = record({
  content: list(groupMember),
  totalPages: number,
  totalElements: number,
})
export type MemberPage = Infer<typeof memberPage>

const { memberList: _, ...groupFields } = groupRecord.entries
export const groupInfo = record({
  ...groupFields,
  memberPage: optional(memberPage),
  manageList: optional(list(groupMember)),
  /**
   * The server's signature for inviting others to the group. Without it, a shared group card or QR code lets nobody in.
   */
  mark: optional(text),
})
export type GroupInfo = Infer<typeof groupInfo>

export interface MemberQuery {
  /** The id of the group whose members are requested */
  id: Id
  /** Requests only members whose name contains this text; empty for all members */
  name: string
  /** The number of the requested page; the first is 0. */
  currentPage: number
  size: number
}

/** How many groups the user owns or how many members a group has (`nowCount`), and how many are possible (`upCount`) */
export const groupLimit = record({
  /** Whether the free number of groups or members is used up, so that the user must watch an advertisement first */
  isPopUp: flag,
  nowCount: number,
  upCount: number,
})
export type GroupLimit = Infer<typeof groupLimit>

export const MAX_NOTICE_LENGTH = 500
