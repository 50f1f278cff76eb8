import type { Id } from '@/common/ids'
import { list } from '@/common/read'
import { emoticonItemRecord, emoticonPackage } from '@/wire/account'
import { ajax } from './client'

/** The packs of the shop, `page` from 0 */
export const emoticonMail = (page: number) => ajax({ reads: list(emoticonPackage), url: `/emoticon/mall/list/${page}`, needToken: true })
export const emoticonDetail = (id: Id) => ajax({ reads: emoticonPackage, url: `/emoticon/${id}`, needToken: true })
/** The pictures of a pack */
export const emoticon = (id: Id) => ajax({ reads: list(emoticonItemRecord), url: `/emoticon/item/list/${id}`, needToken: true, quiet: true })
/** Subscribes the user to a pack. */
export const emoticonAdd = (id: Id) => ajax({ url: `/emoticon/${id}`, method: 'POST', isJson: true, needToken: true })
