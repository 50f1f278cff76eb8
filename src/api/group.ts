import type { GroupRecord, MemberRecord } from './account'
import type { Id } from '@/common/ids'
import { ajax } from './client'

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
}

/** Nothing for who isn't in the group, or when there is no such group */
export const getGroupInfo = (id: Id, quiet = false) => ajax<GroupInfo>({ url: `/group/${id}`, isJson: true, needToken: true, quiet, mayBeEmpty: true })

export interface MemberQuery {
  /** The group */
  id: Id
  /** Empty for all members */
  name: string
  /** From 0 */
  currentPage: number
  size: number
}

export const get_member_page = (query: MemberQuery) => ajax<MemberPage>({ url: '/group/member/page', params: { ...query }, needToken: true })

/** How many groups of a user's, or members of a group, there may be */
export interface GroupLimit {
  /** An ad must be watched first. */
  isPopUp: boolean
  nowCount: number
  upCount: number
}

const post = <T>(url: string, data: object) => ajax<T>({ url, method: 'POST', data, isJson: true, needToken: true })

/** Answers the new group's id. The one who creates it needn't be in the list. */
export const createGroup = (name: string, idList: Id[]) => post<number>('/group', { state: 0, name, idList })
/** Takes the user's friends into a group. */
export const applyGroup = (groupId: Id, idList: Id[]) => post('/group/inviteUser', { idList, groupId })

/** Joins people to a group by its QR code, which `inviteId` has shared. */
export function codeInviteUser(groupId: Id, inviteId: Id, idList: Id[]) {
  return ajax({ url: '/group/codeInviteUser', method: 'POST', data: { idList, groupId, inviteId }, isJson: true, needToken: true })
}
