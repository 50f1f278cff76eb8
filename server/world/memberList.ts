import type { GroupMember, MemberPage } from '@/wire/group'
import { MANAGER, MEMBER, OWNER } from '@/wire/group'
import { membersOf } from './groups'
import { nameOf } from './people'

/** The order of members in lists */
const RANKS = [OWNER, MANAGER, MEMBER]

/** A group's members with their displayed names: owner, managers, then the others */
export function memberList(groupId: number): Required<GroupMember>[] {
  return membersOf(groupId)
    .map(member => ({ ...member, name: member.alias || nameOf(member.uid) }))
    .sort((one, other) => RANKS.indexOf(one.type) - RANKS.indexOf(other.type))
}

export const managerList = (groupId: number) => memberList(groupId).filter(({ type }) => type === MANAGER)

export function memberPageOf(groupId: number, currentPage: number, size: number, keyword = ''): MemberPage {
  const found = memberList(groupId).filter(({ uid, name }) => name.includes(keyword) || nameOf(uid).includes(keyword))
  return {
    content: found.slice(currentPage * size, (currentPage + 1) * size),
    totalElements: found.length,
    totalPages: Math.ceil(found.length / size),
  }
}
