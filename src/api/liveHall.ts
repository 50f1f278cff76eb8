import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import { sameId } from '@/common/ids'
import { list } from '@/common/schema'
import { useUser } from '@/store/user'
import { bannedUser, foreshowPage, imRoomForeshow, LIVE_CHANGE, liveAccount, liveBill, liveRoomData } from '@/wire/liveHall'
import { ajax } from './client'
import { findCreatedRecordIn, forgetAttempts, matchesSentText } from './writes/pendingWrites'

const get = <Of extends Schema>(url: string, reads: Of, params: Record<string, unknown> = {}, quiet = false) =>
  ajax({ url, params, reads, needToken: true, quiet })
const post = (url: string, data: object) => ajax({ url, method: 'POST', data, isJson: true, needToken: true, mayBeEmpty: true })

export async function getScheduledBroadcastsOf(userId: Id, quiet = false) {
  const broadcasts = await get('/imRoomForeshow/list', foreshowPage, { userId }, quiet)
  // Forgets earlier attempts to schedule a broadcast: the user now sees in the list whether they have succeeded. Quiet
  // requests run in the background, so the user sees no list.
  if (!quiet && sameId(userId, useUser().user?.id))
    forgetAttempts('foreshow')
  return broadcasts
}
/** Fetches an anchor's next scheduled broadcast, if any. */
export const getRecentlyForeshow = (userId: Id) =>
  ajax({ url: '/imRoomForeshow/getRecentlyForeshow', params: { userId }, reads: imRoomForeshow, needToken: true, quiet: true, mayBeEmpty: true })

export interface NewForeshow {
  /** The scheduled broadcast to change; missing for a new one */
  id?: number
  openRoomTime: string
  repeatTime: string
  foreshowContent: string
  expirationTime: string
}
const markOfForeshow = ({ openRoomTime, foreshowContent }: Pick<NewForeshow, 'openRoomTime' | 'foreshowContent'>) => `${openRoomTime} ${foreshowContent}`
export const addOrUpdateForeshow = (foreshow: NewForeshow) => ajax({ url: '/imRoomForeshow/addOrUpdateForeshow', method: 'POST', data: foreshow, isJson: true, needToken: true, mayBeEmpty: true, makes: foreshow.id
  ? undefined
  : {
      what: 'foreshow',
      mark: markOfForeshow(foreshow),
      findExisting: async earlier => (await getScheduledBroadcastsOf(useUser().user!.id)).data.content.some(one => matchesSentText(markOfForeshow(one), earlier)) ? {} : undefined,
    } })
export const delForeshow = (id: Id) => post('/imRoomForeshow/delForeshow', { id })
/**
 * Sets or removes the user's reminder for a scheduled broadcast. After a lost response, fetch the broadcast again
 * instead of retrying, which would undo the change.
 */
export const userLiveForeshow = (id: Id) =>
  ajax({ url: '/imUserForeshow/userForeshow', method: 'POST', data: { id }, isJson: true, needToken: true, callerRetries: true, mayBeEmpty: true })

export const getUserAccount = () => get('/imUserAccount/getUserAccount', liveAccount)
export const getUserRoomData = () => get('/imUserAccount/getUserRoomData', liveRoomData)

export interface LiveBillQuery {
  /** The entries to fetch: 1 income, 0 withdrawals, '' both */
  changeType: 0 | 1 | ''
  currentPage: number
  timeYear?: string
  timeMonth?: string
}
export const imAccountLogList = (query: LiveBillQuery) => get('/imUserAccountLog/imAccountLogList', liveBill, { ...query, currencyType: 0, size: 20 })

/** Transfers points earned in live rooms to the user's linked account on the sister platform Quorvel. */
export const imGfWithdraw = (withdrawAmount: number, payPassword: string) =>
  ajax({ url: '/imUserAccount/imGfWithdraw', method: 'POST', data: { withdrawAmount, payPassword }, makes: {
    what: 'withdrawal',
    content: withdrawAmount,
    mark: String(withdrawAmount),
    async findExisting(earlier) {
      const months = (await imAccountLogList({ changeType: LIVE_CHANGE.withdrawal, currentPage: 1 })).data.content
      return findCreatedRecordIn(months.flatMap(month => month.imUserAccountLogList).map(({ changeGf, createTime }) => ({ text: String(Number(changeGf)), createTime })), earlier)
    },
  }, isJson: true, needToken: true, mayBeEmpty: true })

export const imBlackUserList = (uid: Id) => get('/imBlackUser/imBlackUserList', list(bannedUser), { uid })
export const delImBlackUser = (uid: Id, blackUid: Id) =>
  ajax({ url: '/imBlackUser/delImBlackUser', method: 'POST', data: { uid, roomId: uid, blackUid }, isJson: true, needToken: true, mayBeEmpty: true })
