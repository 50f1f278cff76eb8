import type { GroupRecord, MemberRecord } from './account'
import type { Id } from '@/common/ids'

/** A member as lists show it: `name` is the one in this group, `type` 1 the owner, 2 a manager, 0 everybody else. */
export interface GroupMember extends MemberRecord {
  id: number
  type: number
}

export interface MemberPage {
  content: GroupMember[]
  totalPages: number
  totalElements: number
}

export interface GroupInfo extends Omit<GroupRecord, 'memberList'> {
  /** 1: nobody can join */
  allowjoin?: number
  memberPage?: MemberPage
  manageList?: GroupMember[]
  /** Shows the server that the user's invitation is one. */
  mark?: string
}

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
export interface GroupLimit {
  /** An ad must be watched first. */
  isPopUp: boolean
  nowCount: number
  upCount: number
}

export const LONGEST_NOTICE = 500
