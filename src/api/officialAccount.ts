import type { Id } from '@/common/ids'
import { list } from '@/common/read'
import { officialMenuRecord, officialRecord } from '@/wire/account'
import { ajax } from './client'

const micro = '/micro/server'

export const getOfficalDetail = (id: Id, quiet = true) => ajax({ reads: officialRecord, url: `${micro}/${id}`, needToken: true, quiet, mayBeEmpty: true })
export const getOfficalmenu = (id: Id) => ajax({ reads: list(officialMenuRecord), url: `${micro}/menu/list/${id}`, needToken: true, quiet: true })
export const getOfficalAccountList = (name: string) => ajax({ reads: list(officialRecord), url: `${micro}/search/0/0`, params: { name }, needToken: true, mayBeEmpty: true })
export const follow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'POST', needToken: true })
export const unFollow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'DELETE', needToken: true })
