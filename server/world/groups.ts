import type { SignName } from '../pictures/logos'
import type { Stored } from './collection'
import type { Rank } from '@/wire/group'
import { MEMBER } from '@/wire/group'
import { collection } from './collection'

export interface Group extends Stored {
  /** The owner */
  uid: number
  name: string
  notice: string
  /** 1: only the owner and managers may write */
  state: number
  /** 1: nobody can join */
  allowjoin: number
  createtime: number
  /** Complaints have closed it. */
  banned?: boolean
}

export interface Member extends Stored {
  groupId: number
  uid: number
  /** The name in this group; empty: the user's own */
  alias: string
  type: Rank
  createtime: number
}

export interface Robot extends Stored {
  groupId: number
  /** Who made it */
  uid: number
  /** With it an outside program speaks as the robot. */
  uuid: string
  name: string
  webhook: string
  /** 1: enabled */
  state: number
  /** Stands where nobody has sent a picture. */
  sign?: SignName
  createtime: number
}

export const groups = collection<Group>('groups')

export const members = collection<Member>('members')
export const membersOf = members.index(member => member.groupId)
export const membershipsOf = members.index(member => member.uid)
/** Those whose faces make the group's picture */
export const shownMembers = (groupId: number) => membersOf(groupId).slice(0, 9)
const membership = members.index(({ groupId, uid }) => `${groupId} ${uid}`)
export const findMember = (groupId: number, uid: number) => membership(`${groupId} ${uid}`).at(0)

export const robots = collection<Robot>('robots')
export const robotsOf = robots.index(robot => robot.groupId)

/** The owner and the managers */
export function leads(uid: number, groupId: number): boolean {
  const member = findMember(groupId, uid)
  return !!member && member.type !== MEMBER
}
