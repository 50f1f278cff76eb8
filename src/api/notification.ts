import type { Id } from '@/common/ids'
import type { DisturbType } from '@/wire/notification'
import { ajax } from './client'

const createMuteRequest = (method: 'POST' | 'DELETE') => (targetId: Id, type: DisturbType) =>
  ajax({ url: '/notification/silent', method, params: { targetId, type }, isJson: true, needToken: true })

/** Mutes a chat or a kind of notices; `deleteUserDisturb` unmutes it. */
export const setUserDisturb = createMuteRequest('POST')
export const deleteUserDisturb = createMuteRequest('DELETE')
