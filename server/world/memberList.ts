import type { GroupMember, MemberPage } from '@/wire/group'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'
import { membersOf } from './groups'
import { nameOf } from './people'

/** Roles in the order in which lists of members are sorted */
const RANKS = [OWNER, MANAGER, MEMBER]

/** Returns a group's members with the names to display: the owner first, then managers, then the others. */
export function listGroupMembers(groupId: number): Required<GroupMember>[] {
  return membersOf(groupId)
    .map(member => ({ ...member, name: member.alias || nameOf(member.uid) }))
    .sort((one, other) => RANKS.indexOf(one.type) - RANKS.indexOf(other.type))
}

/** Returns a group's managers with the names to display. The owner isn't one of them. */
export const listAppointedGroupManagers = (groupId: number) => listGroupMembers(groupId).filter(({ type }) => type === MANAGER)

/** Returns one page of a group's members; with a keyword, only of those whose name contains it. */
export function createGroupMemberPage(groupId: number, currentPage: number, size: number, keyword = ''): MemberPage {
  const matches = listGroupMembers(groupId).filter(({ uid, name }) => name.includes(keyword) || nameOf(uid).includes(keyword))
  return {
    content: matches.slice(currentPage * size, (currentPage + 1) * size),
    totalElements: matches.length,
    totalPages: Math.ceil(matches.length / size),
  }
}
