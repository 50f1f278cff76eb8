import { localId, number, serverId, someNumber, someString, string } from './definition'

/** Local copies of what the server knows of the user's people, groups and accounts */

const person = {
  id: serverId,
  name: someString,
  alias: string,
  telephone: string,
  email: string,
  gender: number,
  motto: string,
} as const

const colleague = { ...person, organizationId: number } as const

/** Everybody whom the user knows: friends, colleagues and former friends */
export const UserTable = {
  name: 'Users',
  columns: {
    id: serverId,
    name: someString,
    /** The remark that the user gave */
    alias: string,
    telephone: string,
    email: string,
    gender: number,
    /** 1: a former friend */
    remove: number,
    motto: string,
    organizationId: number,
    disturb: someNumber,
  },
} as const

export const FriendTable = { name: 'Friends', columns: person } as const
export const OrgRelationTable = { name: 'OrgRelations', columns: colleague } as const
/** Friends who are colleagues too */
export const BothTable = { name: 'Boths', columns: colleague } as const

export const MomentPermisionTable = {
  name: 'MomentPermision',
  columns: {
    /** The other user's id with the digit of the type behind it */
    id: serverId,
    /** 0: the other doesn't see the user's moments; 1: the user doesn't see the other's. */
    type: someNumber,
    targetId: number,
    name: string,
  },
  uniqueTogether: ['type', 'targetId'],
} as const

export const GroupTable = {
  name: 'Groups',
  columns: {
    id: serverId,
    /** The owner */
    uid: someNumber,
    name: someString,
    disturb: someNumber,
    notice: string,
    /** 1: the user is no longer in the group. */
    remove: number,
    /** 1: all members are muted. */
    state: number,
    createtime: number,
    /** 1: nobody may join. */
    allowjoin: number,
  },
} as const

export const MemeberTable = {
  name: 'Members',
  columns: {
    id: localId,
    name: string,
    uid: someNumber,
    groupId: someNumber,
    /** 0 a member, 1 the owner, 2 a manager */
    type: number,
    remove: someNumber,
    alias: string,
    createtime: number,
  },
  uniqueTogether: ['groupId', 'uid'],
} as const

export const GroupRobotTable = {
  name: 'GroupRobots',
  columns: {
    id: { dataType: 'number', notNull: true, primaryKey: true },
    name: string,
    uid: someNumber,
    /** Whoever knows it speaks as the robot: it belongs into no log. */
    uuid: someString,
    groupId: someNumber,
    remove: someNumber,
    /** 1: switched on */
    state: number,
    webhook: string,
    createtime: number,
  },
} as const

export const OfficialTable = {
  name: 'Officials',
  columns: {
    id: serverId,
    account: someString,
    name: someString,
    description: string,
    greet: string,
    webhook: string,
    website: string,
    remove: number,
    disturb: someNumber,
  },
} as const

export const OfficialMenuTable = {
  name: 'OfficialMenus',
  columns: {
    id: serverId,
    /** The official account */
    serverId: someNumber,
    name: someString,
    sort: number,
    type: number,
  },
} as const

export const OrganizationTable = {
  name: 'Organizations',
  columns: {
    id: serverId,
    remove: number,
    name: someString,
  },
} as const

export const DepartmentTable = {
  name: 'Departments',
  columns: {
    id: serverId,
    organizationId: someNumber,
    remove: number,
    /** 0 at the top */
    parentId: number,
    name: string,
    leaderUid: someNumber,
  },
} as const

export const DepartmentMemberTable = {
  name: 'DepartmentMembers',
  columns: {
    id: serverId,
    remove: number,
    departmentId: someNumber,
    organizationId: someNumber,
    organizationName: string,
    departName: string,
    title: someString,
    uid: someNumber,
  },
} as const

export const EmoticonTable = {
  name: 'Emoticons',
  columns: {
    id: serverId,
    description: string,
    remove: number,
    name: string,
    type: someNumber,
    state: number,
  },
} as const

export const EmoticonItemTable = {
  name: 'EmoticonItems',
  columns: {
    id: serverId,
    emoticonId: someNumber,
    name: string,
    type: someNumber,
  },
} as const
