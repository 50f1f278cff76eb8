import type { ApiEnvelope } from './client'
import { ajax } from './client'

export interface UserRecord {
  id: number
  name: string
  alias?: string
  telephone?: string
  email?: string
  gender?: number
  motto?: string
  organizationId?: number
}

export interface MemberRecord {
  uid: number
  groupId: number
  name: string
  type?: number
  alias?: string
  createtime?: number
}

export interface RobotRecord {
  id: number
  name: string
  uid: number
  uuid: string
  groupId: number
  state: number
  webhook: string
  createtime: number
}

export interface GroupRecord {
  id: number
  /** Its owner */
  uid: number
  name: string
  notice?: string
  state?: number
  createtime?: number
  memberList?: MemberRecord[]
  robotList?: RobotRecord[]
}

export interface OfficialRecord {
  id: number
  account: string
  name: string
  description?: string
  greet?: string
  webhook?: string
  website?: string
  menuList?: { id: number, serverId: number, name: string, sort: number, type: number }[]
}

export interface EmoticonPackage {
  id: number
  name: string
  description?: string
  type?: number
  state?: number
  itemList?: { id: number, emoticonId: number, name: string, type: string | number }[]
}

export interface OrganizationRecord {
  id: number
  name: string
  departmentList?: { id: number, organizationId: number, parentId?: number, name: string, leaderUid?: number }[]
  memberList?: { id: number, uid: number, departmentId: number, organizationId: number, title?: string }[]
}

/** Everything that an account knows of others, as a new device gets it. */
export interface InitialAccountData {
  friendList: UserRecord[]
  bothList: UserRecord[]
  /** Colleagues */
  contactList: UserRecord[]
  groupList: GroupRecord[]
  microServerList: OfficialRecord[]
  emoticonList: EmoticonPackage[]
  organization: OrganizationRecord
  /** 1 a user, 2 a group, 4 an official account */
  silentNotificationList: { targetId: number, type: number }[]
  momentBlackedList: number[]
  momentIgnoredList: number[]
}

export type AccountData = ApiEnvelope<Partial<InitialAccountData>>

/** The first half. It also tells the server where the push notices of this device go. */
export function getData(clientId: string, quiet = false): Promise<AccountData> {
  return ajax({ url: '/account/data', params: { clientId }, needToken: true, quiet })
}

export function getDataSecond(quiet = false): Promise<AccountData> {
  return ajax({ url: '/account/data/second', needToken: true, quiet })
}

const post = <T>(url: string, data: object = {}) => ajax<T>({ url, method: 'POST', data, isJson: true, needToken: true })

export const getVersion = (key: string) => ajax<{ versionCode: number, url: string, force: boolean }>({ url: `/config/map/${key}`, needToken: true })

/** Type 0: the other user doesn't see this user's moments; 1: this user doesn't see the other's. */
export const permissionTargetId = (userId: number | string) => ajax<{ type: 0 | 1 }[]>({ url: `/moment/rule/${userId}`, needToken: true })

export function setPermissionTargetId(method: 'POST' | 'DELETE', userId: number | string, type: 0 | 1) {
  return ajax({ url: `/moment/rule/${userId}/${type}`, method, needToken: true })
}

export const robotCreate = (robot: { groupId: number, name: string, webhook: string }) => post<RobotRecord>('/group/robot', robot)
export const robotDel = (id: number) => ajax({ url: `/group/robot/${id}`, method: 'DELETE', needToken: true })
export const robotDisable = (id: number) => post(`/group/robot/disable/${id}`)
export const robotEnable = (id: number) => post(`/group/robot/enable/${id}`)

/** Gives the account up. */
export const unregister = () => post('/user/unregister')
