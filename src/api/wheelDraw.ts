import type { Write } from './writes/write'
import type { Id } from '@/common/ids'
import type { Schema } from '@/common/schema'
import { list } from '@/common/schema'
import { createWheelReplySchema, wheelActivity, wheelAssist, wheelDraw, wheelPrize, wheelSpinCounts, wheelWinner } from '@/wire/wheel'
import { ajax } from './client'
import { isAfterWrite } from './writes/pendingWrites'

const get = <Of extends Schema>(name: string, reads: Of, params: Record<string, unknown> = {}, makes?: string | Write) =>
  ajax({ url: `/wheelDraw/${name}`, params, reads, makes, needToken: true })

const PAGE_SIZE = 10

/** Fetches the user's own prize wheel. `status` is false if the user may not spin it. */
export const getPerCheck = (quiet = false) => ajax({ url: '/wheelDraw/perCheck', reads: createWheelReplySchema(wheelActivity), needToken: true, quiet })
/** Fetches the prize wheel with this id or, without one, the user's own. */
export const getSchedule = (recordId?: Id, quiet = false) => ajax({ url: '/wheelDraw/getSchedule', reads: wheelActivity, params: { recordId }, needToken: true, quiet })
export const getPrizeList = (recordId: Id) => get('getPrizeList', createWheelReplySchema(list(wheelPrize)), { recordId })
export const getUsableSpinCount = (recordId: Id) => get('getUsableSpinCount', createWheelReplySchema(wheelSpinCounts), { recordId })
/** Gives an extra spin to the friend who owns the prize wheel. */
export const addSpinCount = (recordId: Id) => get('addSpinCount', createWheelReplySchema(wheelSpinCounts), { recordId }, `help for wheel ${recordId}`)
export const getWinRecordList = (recordId: Id) => ajax({ url: '/wheelDraw/getWinRecordList', reads: list(wheelWinner), params: { recordId }, needToken: true, quiet: true })
export const getUserWinRecord = (page: number) => get('getUserWinRecord', list(wheelDraw), { page, size: PAGE_SIZE })
/**
 * Draws a prize. If the response got lost, a retry finds the prize in the user's records and returns only a `msg` that
 * names it, without a prize at which the wheel could stop.
 */
export const getPrizeDraw = (recordId: Id) => get('prizeDraw', createWheelReplySchema(wheelPrize), { recordId }, {
  what: `prize of wheel ${recordId}`,
  async findExisting(earlier) {
    const drawn = (await getUserWinRecord(1)).data.find(({ winTime }) => isAfterWrite(winTime, earlier))
    return drawn && { question: '', data: { status: true, msg: `刚才的抽奖已经成功：${drawn.winDesc}` } }
  },
})
export const getAssistList = (recordId: Id, page: number) => get('getAssistList', list(wheelAssist), { recordId, page, size: PAGE_SIZE })
