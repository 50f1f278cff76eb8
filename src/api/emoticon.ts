import type { Id } from '@/common/ids'
import { list } from '@/common/schema'
import { emoticonItemRecord, emoticonPackage } from '@/wire/account'
import { ajax } from './client'

/** Fetches the emoticon packs in the shop; `page` starts at 0. */
export const emoticonMail = (page: number) => ajax({ reads: list(emoticonPackage), url: `/emoticon/mall/list/${page}`, needToken: true })
export const emoticonDetail = (id: Id) => ajax({ reads: emoticonPackage, url: `/emoticon/${id}`, needToken: true })
/** Fetches the emoticons of a pack. */
export const emoticon = (id: Id) => ajax({ reads: list(emoticonItemRecord), url: `/emoticon/item/list/${id}`, needToken: true, quiet: true })
/** Adds an emoticon pack to the user's own. */
export const emoticonAdd = (id: Id) => ajax({ url: `/emoticon/${id}`, method: 'POST', isJson: true, needToken: true })
