import type { Id } from '@/common/ids'
import type { OfficialMenuRecord, OfficialRecord } from '@/wire/account'
import { ajax } from './client'

const micro = '/micro/server'

export const getOfficalDetail = (id: Id, quiet = true) => ajax<OfficialRecord>({ url: `${micro}/${id}`, needToken: true, quiet, mayBeEmpty: true })
export const getOfficalmenu = (id: Id) => ajax<OfficialMenuRecord[]>({ url: `${micro}/menu/list/${id}`, needToken: true, quiet: true, isList: true })
export const getOfficalAccountList = (name: string) => ajax<OfficialRecord[]>({ url: `${micro}/search/0/0`, params: { name }, needToken: true, mayBeEmpty: true })
export const follow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'POST', needToken: true })
export const unFollow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'DELETE', needToken: true })
