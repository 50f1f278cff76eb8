import type { Id } from '@/common/ids'
import type { Report } from '@/frame/core'
import { ajax } from './client'

/** The older way to hand one message on: the server knows it, and lists where it can go. */
export interface ShareTargets {
  title: string
  /** The message in a few words */
  simplecontent: string
  dialogs: { cid: number, type: string, title: string, avatar: string }[]
  friends: { letter: string, list: { fuid: number, remark: string, avatar: string }[] }[]
  groups: { id: number, name: string, pic: string }[]
}

export const getShare = (mid: Id) => ajax<ShareTargets | Report>({ url: '/dialog/share', params: { mid }, needToken: true })
/** `type`: "normal" for a person, "group" for a group */
export const shareMessage = (share: { mid: Id, cid: Id, type: string }) => ajax<Report>({ url: '/dialog/share', method: 'POST', data: share, needToken: true })
/** A message that came from a page of the web is no longer needed. */
export const clearMessage = (mid: Id) => ajax({ url: '/dialog/clearmsg', params: { mid }, needToken: true, quiet: true })
