import type { AccountData } from '@/wire/account'
import { list, record } from '@/common/schema'
import { initialCommunities, initialContacts, momentRuleRecord, newVersion, robotRecord } from '@/wire/account'
import { ajax } from './client'
import { findCreatedRecordIn, forgetAttemptsAfterDeletion } from './writes/pendingWrites'

/**
 * Fetches the user's friends, colleagues, muted chats and moment privacy rules. `clientId` registers the device for
 * push notifications.
 */
export function getData(clientId: string, quiet = false): Promise<AccountData> {
  return ajax({ reads: initialContacts, url: '/account/data', params: { clientId }, needToken: true, quiet })
}

export function getDataSecond(quiet = false): Promise<AccountData> {
  return ajax({ reads: initialCommunities, url: '/account/data/second', needToken: true, quiet })
}

const post = (url: string) => ajax({ url, method: 'POST', isJson: true, needToken: true })

export const getVersion = (key: string) => ajax({ reads: newVersion, url: `/config/map/${key}`, needToken: true })

/** Fetches the user's privacy rules for moments: whose moments the user hides, and who can't see the user's own. */
export const permissionFriend = () => ajax({ reads: list(momentRuleRecord), url: '/moment/rule/list', needToken: true })
/** Fetches the user's privacy rules for moments that concern the other user `userId`. */
export const permissionTargetId = (userId: number | string) => ajax({ reads: list(momentRuleRecord), url: `/moment/rule/${userId}`, needToken: true })

export function setPermissionTargetId(method: 'POST' | 'DELETE', userId: number | string, type: 0 | 1) {
  return ajax({ url: `/moment/rule/${userId}/${type}`, method, needToken: true })
}

export const robotCreate = (robot: { groupId: number, name: string, webhook: string }) => ajax({ reads: robotRecord, url: '/group/robot', method: 'POST', data: robot, isJson: true, needToken: true, makes: {
  what: `robot in group ${robot.groupId}`,
  mark: robot.name,
  async findExisting(earlier) {
    const { data: { robotList } } = await ajax({ reads: record({ robotList: list(robotRecord) }), url: `/group/${robot.groupId}`, needToken: true, quiet: true })
    const existing = findCreatedRecordIn(robotList.map(one => ({ ...one, text: one.name, createTime: one.createtime })), earlier)
    return existing && { data: existing }
  },
} })
export const robotDel = (id: number) => forgetAttemptsAfterDeletion('robot', ajax({ url: `/group/robot/${id}`, method: 'DELETE', needToken: true, isDone: async () => true }))
export const robotDisable = (id: number) => post(`/group/robot/disable/${id}`)
export const robotEnable = (id: number) => post(`/group/robot/enable/${id}`)

export const uploadRobotLogo = (id: number, file: Blob) => ajax({ url: `/file/robot-logo/${id}`, method: 'POST', file, needToken: true })

export const unregister = () => ajax({ url: '/user/unregister', method: 'POST', needToken: true })
