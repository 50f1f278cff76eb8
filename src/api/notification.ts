import type { Id } from '@/common/ids'
import { ajax } from './client'

/** 1 a user, 2 a group, 3 system notices, 4 an official account, 5 service notices, 6 interaction notices */
export type DisturbType = 1 | 2 | 3 | 4 | 5 | 6

const silent = (method: 'POST' | 'DELETE') => (targetId: Id, type: DisturbType) =>
  ajax({ url: '/notification/silent', method, params: { targetId, type }, isJson: true, needToken: true })

/** From now on a chat makes no sound. */
export const setUserDisturb = silent('POST')
export const deleteUserDisturb = silent('DELETE')
