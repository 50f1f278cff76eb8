import type { Id } from '@/common/ids'
import type { DisturbType } from '@/wire/notification'
import { ajax } from './client'

const silent = (method: 'POST' | 'DELETE') => (targetId: Id, type: DisturbType) =>
  ajax({ url: '/notification/silent', method, params: { targetId, type }, isJson: true, needToken: true })

/** From now on a chat makes no sound. */
export const setUserDisturb = silent('POST')
export const deleteUserDisturb = silent('DELETE')
