import type { Id } from '@/common/ids'
import type { Reader } from '@/common/read'
import { list } from '@/common/read'
import { wheelActivity, wheelAssist, wheelDraw, wheelPrize, wheelReply, wheelSpins, wheelWinner } from '@/wire/wheel'
import { ajax } from './client'

const get = <Of extends Reader>(name: string, reads: Of, params: Record<string, unknown> = {}, makes?: string) =>
  ajax({ url: `/wheelDraw/${name}`, params, reads, makes, needToken: true })

const PAGE = 10

/** The user's own activity, when it may be opened */
export const getPerCheck = (quiet = false) => ajax({ url: '/wheelDraw/perCheck', reads: wheelReply(wheelActivity), needToken: true, quiet })
/** The named activity, or the user's own */
export const getSchedule = (recordId?: Id, quiet = false) => ajax({ url: '/wheelDraw/getSchedule', reads: wheelActivity, params: { recordId }, needToken: true, quiet })
export const getPrizeList = (recordId: Id) => get('getPrizeList', wheelReply(list(wheelPrize)), { recordId })
/** Draws. Asked again because the answer was lost, it gives the same prize. */
export const getPrizeDraw = (recordId: Id) => get('prizeDraw', wheelReply(wheelPrize), { recordId }, `prize of wheel ${recordId}`)
export const getUsableSpinCount = (recordId: Id) => get('getUsableSpinCount', wheelReply(wheelSpins), { recordId })
/** Helps the friend whose activity it is. */
export const addSpinCount = (recordId: Id) => get('addSpinCount', wheelReply(wheelSpins), { recordId }, `help for wheel ${recordId}`)
export const getWinRecordList = (recordId: Id) => ajax({ url: '/wheelDraw/getWinRecordList', reads: list(wheelWinner), params: { recordId }, needToken: true, quiet: true })
export const getUserWinRecord = (page: number) => get('getUserWinRecord', list(wheelDraw), { page, size: PAGE })
export const getAssistList = (recordId: Id, page: number) => get('getAssistList', list(wheelAssist), { recordId, page, size: PAGE })
