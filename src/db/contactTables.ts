import { integer, localId, requiredInteger, requiredString, serverId, string } from './definition'

/** Tables with local copies of contacts, groups, official accounts, organisations and emoticons */

const person = {
  id: serverId,
  name: requiredString,
  alias: string,
  telephone: string,
  email: string,
  gender: integer,
  motto: string,
} as const

const colleague = { ...person, organizationId: integer } as const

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
    gender: integer,
    /** 1: no longer a contact */
    remove: integer,
    motto: string,
    organizationId: integer,
    disturb: requiredInteger,
  },
} as const

export const FriendTable = { name: 'Friends', columns: person } as const
export const OrgRelationTable = { name: 'OrgRelations', columns: colleague } as const
/** Friends who are also colleagues */
export const BothTable = { name: 'Boths', columns: colleague } as const

export const MomentPermisionTable = {
  name: 'MomentPermision',
  columns: {
    /** The other user's id followed by the digit of `type`: 121 for user 12 and type 1 */
    id: serverId,
    /** 0: the other user can't see the user's moments; 1: the user has hidden the other user's moments. */
    type: requiredInteger,
    targetId: integer,
    name: string,
  },
  uniqueTogether: ['type', 'targetId'],
} as const

export const GroupTable = {
  name: 'Groups',
  columns: {
    id: serverId,
    /** The id of the group's owner */
    uid: requiredInteger,
    name: requiredString,
    disturb: requiredInteger,
    notice: string,
    /** 1: the user is no longer a member, or the group was disbanded. */
    remove: integer,
    /** 1: only the group's owner and managers can write. */
    state: integer,
    createtime: integer,
    /** 1: the group is closed to new members. */
    allowjoin: integer,
  },
} as const

export const MemeberTable = {
  name: 'Members',
  columns: {
    id: localId,
    name: string,
    uid: requiredInteger,
    groupId: requiredInteger,
    /** The role in the group: 0 member, 1 owner, 2 manager */
    type: integer,
    remove: requiredInteger,
    alias: string,
    createtime: integer,
  },
  uniqueTogether: ['groupId', 'uid'],
} as const

export const GroupRobotTable = {
  name: 'GroupRobots',
  columns: {
    id: { dataType: 'number', notNull: true, primaryKey: true },
    name: string,
    uid: requiredInteger,
    /** The secret for posting as the robot; never log it. */
    uuid: requiredString,
    groupId: requiredInteger,
    remove: requiredInteger,
    /** 1: the robot is enabled. */
    state: integer,
    webhook: string,
    createtime: integer,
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
    remove: integer,
    disturb: requiredInteger,
  },
} as const

export const OfficialMenuTable = {
  name: 'OfficialMenus',
  columns: {
    id: serverId,
    /** The id of the official account that the menu belongs to */
    serverId: requiredInteger,
    name: requiredString,
    sort: integer,
    type: integer,
  },
} as const

export const OrganizationTable = {
  name: 'Organizations',
  columns: {
    id: serverId,
    remove: integer,
    name: requiredString,
  },
} as const

export const DepartmentTable = {
  name: 'Departments',
  columns: {
    id: serverId,
    organizationId: requiredInteger,
    remove: integer,
    /** The id of the parent department; 0 at the top level */
    parentId: integer,
    name: string,
    leaderUid: requiredInteger,
  },
} as const

export const DepartmentMemberTable = {
  name: 'DepartmentMembers',
  columns: {
    id: serverId,
    remove: integer,
    departmentId: requiredInteger,
    organizationId: requiredInteger,
    organizationName: string,
    departName: string,
    title: requiredString,
    uid: requiredInteger,
  },
} as const

export const EmoticonTable = {
  name: 'Emoticons',
  columns: {
    id: serverId,
    description: string,
    remove: integer,
    name: string,
    type: requiredInteger,
    state: integer,
  },
} as const

export const EmoticonItemTable = {
  name: 'EmoticonItems',
  columns: {
    id: serverId,
    emoticonId: requiredInteger,
    name: string,
    type: requiredInteger,
  },
} as const
