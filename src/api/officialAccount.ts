/*
 * Looks up official accounts by id or name, fetches their menus, and subscribes or unsubscribes
 * the user.
 */
import type { Id } from '@/common/ids'
import { list } from '@/common/schema'
import { officialMenuRecord, officialRecord } from '@/wire/account'
import { ajax } from './client'

const BASE_PATH = '/micro/server'

/**
 * Quiet unless the caller passes `false`, whereas the search by name below doesn't set `quiet` at
 * all.
 */
export const getOfficalDetail = (id: Id, quiet = true) => ajax({ reads: officialRecord, url: `${BASE_PATH}/${id}`, needToken: true, quiet, mayBeEmpty: true })
export const getOfficalmenu = (id: Id) => ajax({ reads: list(officialMenuRecord), url: `${BASE_PATH}/menu/list/${id}`, needToken: true, quiet: true })
export const getOfficalAccountList = (name: string) => ajax({ reads: list(officialRecord), url: `${BASE_PATH}/search/0/0`, params: { name }, needToken: true, mayBeEmpty: true })
export const follow = (id: Id) => ajax({ url: `${BASE_PATH}/subscribe/${id}`, method: 'POST', needToken: true })
/**
 * Shares its URL with `follow`; the method alone decides which of the two happens.
 */
export const unFollow = (id: Id) => ajax({ url: `${BASE_PATH}/subscribe/${id}`, method: 'DELETE', needToken: true })
