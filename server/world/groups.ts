import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import type { GroupRole } from '@/wire/group'
import { MEMBER } from '@/wire/group'
import { defineCollection } from './collection'

export interface Group extends Stored {
  /** User id of the group's owner */
  uid: number
  name: string
  notice: string
  /** 1: only the owner and managers may write */
  state: number
  /** 1: nobody can join */
  allowjoin: number
  createtime: number
  /** Whether the group is disabled because of complaints, so that nobody can write or join */
  banned?: boolean
}

export interface Member extends Stored {
  groupId: number
  uid: number
  /** The member's name in this group; empty: the user's normal name */
  alias: string
  type: GroupRole
  createtime: number
}

export interface Robot extends Stored {
  groupId: number
  /** The user who created the robot */
  uid: number
  /** Secret with which an external program posts as the robot */
  uuid: string
  name: string
  webhook: string
  /** 1: the robot is enabled, 0: disabled */
  state: number
  /** Which drawn logo the robot has until somebody uploads a picture */
  sign?: SignName
  createtime: number
}

export const groups = defineCollection<Group>('groups')

export const members = defineCollection<Member>('members')
export const membersOf = members.index(member => member.groupId)
export const membershipsOf = members.index(member => member.uid)
/** The first nine members, whose avatars form the group's picture */
export const membersInGroupPicture = (groupId: number) => membersOf(groupId).slice(0, 9)
const membersByGroupAndUser = members.index(({ groupId, uid }) => `${groupId} ${uid}`)
export const findGroupMember = (groupId: number, uid: number) => membersByGroupAndUser(`${groupId} ${uid}`).at(0)

export const robots = defineCollection<Robot>('robots')
export const robotsOf = robots.index(robot => robot.groupId)

/** Whether the user is the group's owner or a manager */
export function isGroupAdmin(uid: number, groupId: number): boolean {
  const member = findGroupMember(groupId, uid)
  return !!member && member.type !== MEMBER
}
