import type { Id } from '@/common/ids'
import type { Reader } from '@/common/read'
import type { Report, ShareTargets } from '@/wire/dialog'
import { anyRecord } from '@/common/read'
import { ajax } from './client'

export const getShare = (mid: Id) => ajax({ reads: anyRecord as Reader<ShareTargets | Report>, url: '/dialog/share', params: { mid }, needToken: true })
/** `type`: "normal" for a person, "group" for a group */
export const shareMessage = (share: { mid: Id, cid: Id, type: string }) => ajax({ reads: anyRecord as Reader<Report>, url: '/dialog/share', method: 'POST', data: share, needToken: true, makes: `${share.type} ${share.cid} is sent ${share.mid}` })
/** A message that came from a page of the web is no longer needed. */
export const clearMessage = (mid: Id) => ajax({ url: '/dialog/clearmsg', params: { mid }, needToken: true, quiet: true })
