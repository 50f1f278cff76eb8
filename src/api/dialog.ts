import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import type { Report, ShareTargets } from '@/wire/dialog'
import { anyRecord } from '@/common/schema'
import { ajax } from './client'

export const getShareTargets = (mid: Id) => ajax({ reads: anyRecord as Schema<ShareTargets | Report>, url: '/dialog/share', params: { mid }, needToken: true })
/** Forwards the message `mid` to the chat `cid`. `type` is "normal" for a chat with a user and "group" for a group. */
export const forwardStoredMessage = (share: { mid: Id, cid: Id, type: string }) => ajax({ reads: anyRecord as Schema<Report>, url: '/dialog/share', method: 'POST', data: share, needToken: true, makes: `${share.type} ${share.cid} is sent ${share.mid}` })
/** Lets the server delete a message that a web page has offered for forwarding. */
export const discardSharedMessage = (mid: Id) => ajax({ url: '/dialog/clearmsg', params: { mid }, needToken: true, quiet: true })
