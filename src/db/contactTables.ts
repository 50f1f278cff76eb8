import { localId, number, requiredNumber, requiredString, serverId, string } from './definition'

/** Local copies of the user's contacts, groups and official accounts */

const person = {
  id: serverId,
  name: requiredString,
  alias: string,
  telephone: string,
  email: string,
  gender: number,
  motto: string,
} as const

const colleague = { ...person, organizationId: number } as const

/** All contacts: friends, colleagues and former friends */
export const UserTable = {
  name: 'Users',
  columns: {
    id: serverId,
    name: requiredString,
    /** The user's remark for this contact */
    alias: string,
    telephone: string,
    email: string,
    gender: number,
    /** 1: a former friend */
    remove: number,
    motto: string,
    organizationId: number,
    disturb: requiredNumber,
  },
} as const

export const FriendTable = { name: 'Friends', columns: person } as const
export const OrgRelationTable = { name: 'OrgRelations', columns: colleague } as const
/** Friends who are also colleagues */
export const BothTable = { name: 'Boths', columns: colleague } as const

export const MomentPermisionTable = {
  name: 'MomentPermision',
  columns: {
    /** The other user's id followed by the digit of `type` */
    id: serverId,
    /** 0: the other user can't see the user's moments; 1: the other user's moments are hidden. */
    type: requiredNumber,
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
    uid: requiredNumber,
    name: requiredString,
    disturb: requiredNumber,
    notice: string,
    /** 1: the user has left the group. */
    remove: number,
    /** 1: all members are muted. */
    state: number,
    createtime: number,
    /** 1: closed to new members */
    allowjoin: number,
  },
} as const

export const MemeberTable = {
  name: 'Members',
  columns: {
    id: localId,
    name: string,
    uid: requiredNumber,
    groupId: requiredNumber,
    /** 0 member, 1 owner, 2 manager */
    type: number,
    remove: requiredNumber,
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
    uid: requiredNumber,
    /** The secret for posting as the robot; never log it. */
    uuid: requiredString,
    groupId: requiredNumber,
    remove: requiredNumber,
    /** 1: enabled */
    state: number,
    webhook: string,
    createtime: number,
  },
} as const

export const OfficialTable = {
  name: 'Officials',
  columns: {
    id: serverId,
    account: requiredString,
    name: requiredString,
    description: string,
    greet: string,
    webhook: string,
    website: string,
    remove: number,
    disturb: requiredNumber,
  },
} as const

export const OfficialMenuTable = {
  name: 'OfficialMenus',
  columns: {
    id: serverId,
    /** The id of the official account */
    serverId: requiredNumber,
    name: requiredString,
    sort: number,
    type: number,
  },
} as const

export const OrganizationTable = {
  name: 'Organizations',
  columns: {
    id: serverId,
    remove: number,
    name: requiredString,
  },
} as const

export const DepartmentTable = {
  name: 'Departments',
  columns: {
    id: serverId,
    organizationId: requiredNumber,
    remove: number,
    /** 0 for the top level */
    parentId: number,
    name: string,
    leaderUid: requiredNumber,
  },
} as const

export const DepartmentMemberTable = {
  name: 'DepartmentMembers',
  columns: {
    id: serverId,
    remove: number,
    departmentId: requiredNumber,
    organizationId: requiredNumber,
    organizationName: string,
    departName: string,
    title: requiredString,
    uid: requiredNumber,
  },
} as const

export const EmoticonTable = {
  name: 'Emoticons',
  columns: {
    id: serverId,
    description: string,
    remove: number,
    name: string,
    type: requiredNumber,
    state: number,
  },
} as const

export const EmoticonItemTable = {
  name: 'EmoticonItems',
  columns: {
    id: serverId,
    emoticonId: requiredNumber,
    name: string,
    type: requiredNumber,
  },
} as const
