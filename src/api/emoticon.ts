import type { Id } from '@/common/ids'
import type { EmoticonItemRecord, EmoticonPackage } from '@/wire/account'
import { ajax } from './client'

const get = <T>(url: string, quiet = false) => ajax<T>({ url, needToken: true, quiet })

/** The packs of the shop, `page` from 0 */
export const emoticonMail = (page: number) => ajax<EmoticonPackage[]>({ url: `/emoticon/mall/list/${page}`, needToken: true, isList: true })
export const emoticonDetail = (id: Id) => get<EmoticonPackage>(`/emoticon/${id}`)
/** The pictures of a pack */
export const emoticon = (id: Id) => get<EmoticonItemRecord[]>(`/emoticon/item/list/${id}`, true)
/** Subscribes the user to a pack. */
export const emoticonAdd = (id: Id) => ajax({ url: `/emoticon/${id}`, method: 'POST', isJson: true, needToken: true })
