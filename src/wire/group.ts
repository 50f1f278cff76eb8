import type { Id } from '@/common/ids'
import type { Infer } from '@/common/schema'
import { flag, id, list, number, optional, record, text } from '@/common/schema'
import { groupRecord, memberRecord } from './account'

/** The `type` of a group member */
export const MEMBER = 0
export const OWNER = 1
export const MANAGER = 2
export type GroupRole = typeof MEMBER | typeof OWNER | typeof MANAGER
export const MAX_GROUP_MANAGERS = 30
/** The `state` of a group in which only the owner and managers can write */
export const ALL_MUTED = 1

/** A group member. `name` is the nickname in this group; `type`: 0 member, 1 owner, 2 manager */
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

const { memberList: _, ...group } = groupRecord.entries
export const groupInfo = record({
  ...group,
  memberPage: optional(memberPage),
  manageList: optional(list(groupMember)),
  /** Proves that the user's invitation is genuine. */
  mark: optional(text),
})
export type GroupInfo = Infer<typeof groupInfo>

export interface MemberQuery {
  /** The group's id */
  id: Id
  /** Filters by name; empty for all members */
  name: string
  /** Starts at 0 */
  currentPage: number
  size: number
}

/** The limit for a user's groups or a group's members, set in `server/messaging/groupLimits.ts` */
export const groupLimit = record({
  /** Whether an advertisement must be watched first */
  isPopUp: flag,
  nowCount: number,
  upCount: number,
})
export type GroupLimit = Infer<typeof groupLimit>

export const MAX_NOTICE_LENGTH = 500
