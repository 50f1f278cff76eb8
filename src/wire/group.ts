import type { Id } from '@/common/ids'
import type { Read } from '@/common/read'
import { flag, id, list, maybe, number, record, text } from '@/common/read'
import { groupRecord, memberRecord } from './account'

/** What a member is in a group: its `type` */
export const MEMBER = 0
export const OWNER = 1
export const MANAGER = 2
export type Rank = typeof MEMBER | typeof OWNER | typeof MANAGER
export const MOST_MANAGERS = 30
/** The `state` of a group in which only those write who lead it */
export const ALL_MUTED = 1

/** A member as lists show it: `name` is the one in this group, `type` 1 the owner, 2 a manager, 0 everybody else. */
export const groupMember = record({
  ...memberRecord.entries,
  id,
  type: number,
})
export type GroupMember = Read<typeof groupMember>

export const memberPage = record({
  content: list(groupMember),
  totalPages: number,
  totalElements: number,
})
export type MemberPage = Read<typeof memberPage>

const { memberList: _, ...group } = groupRecord.entries
export const groupInfo = record({
  ...group,
  memberPage: maybe(memberPage),
  manageList: maybe(list(groupMember)),
  /** Shows the server that the user's invitation is one. */
  mark: maybe(text),
})
export type GroupInfo = Read<typeof groupInfo>

export interface MemberQuery {
  /** The group */
  id: Id
  /** Empty for all members */
  name: string
  /** From 0 */
  currentPage: number
  size: number
}

/** How many groups of a user's, or members of a group, there may be */
export const groupLimit = record({
  /** An ad must be watched first. */
  isPopUp: flag,
  nowCount: number,
  upCount: number,
})
export type GroupLimit = Read<typeof groupLimit>

export const LONGEST_NOTICE = 500
