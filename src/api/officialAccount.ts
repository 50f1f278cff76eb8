import type { OfficialMenuRecord, OfficialRecord } from './account'
import type { Id } from '@/common/ids'
import { ajax } from './client'

/** What a tap on an entry of an account's menu does */
export const MENU_ENTRY = {
  /** Asks the account's webhook for what the entry's `code` names. */
  question: 1,
  /** Opens `content`, a page of the app or of the web. */
  page: 2,
  /** `content` is the account's answer. */
  answer: 3,
} as const

/** What an account hears at its own address: a typed text, or the entry of its menu that was tapped */
export type OfficialWebhookMessage = { action: 'text', content: string, format: 0 } | { action: 'menu', content: string, uid: number }

export interface OfficialAnswer {
  /** Of `FORMAT` */
  format?: number
  content?: unknown
  [field: string]: unknown
}

const micro = '/micro/server'

export const getOfficalDetail = (id: Id, quiet = true) => ajax<OfficialRecord>({ url: `${micro}/${id}`, needToken: true, quiet, mayBeEmpty: true })
export const getOfficalmenu = (id: Id) => ajax<OfficialMenuRecord[]>({ url: `${micro}/menu/list/${id}`, needToken: true, quiet: true, isList: true })
export const getOfficalAccountList = (name: string) => ajax<OfficialRecord[]>({ url: `${micro}/search/0/0`, params: { name }, needToken: true, mayBeEmpty: true })
export const follow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'POST', needToken: true })
export const unFollow = (id: Id) => ajax({ url: `${micro}/subscribe/${id}`, method: 'DELETE', needToken: true })
