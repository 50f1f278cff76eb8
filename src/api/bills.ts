import type { EarlierAttempt } from './writes/pendingWrites'
import type { Write } from './writes/write'
import type { Reader } from '@/common/read'
import { list, record } from '@/common/read'
import { moneyLogEntry, monthOf, pointsLogEntry } from '@/wire/bank'
import { ajax } from './client'
import { hasMark, isSince, MAYBE_DONE } from './writes/pendingWrites'

export interface BillQuery {
  /** The place of the tab; 0: all */
  type: number
  /** Both or neither: "2027" and "01" */
  timeYear: string
  timeMonth?: string
  /** From 1 on */
  currentPage: number
  size: number
}

const bills = <Of extends Reader>(url: string, entry: Of) => (query: BillQuery) =>
  ajax({ url, params: { ...query }, needToken: true, reads: record({ content: list(monthOf(entry)) }) })

export const getGfLogList = bills('/gfLog/getGfLogList', pointsLogEntry)
export const getOrderPayLogList = bills('/orderAmountLog/getOrderPayLogList', moneyLogEntry)

/** The points that were spent since an earlier try: their log tells. */
export async function spentSince(earlier: EarlierAttempt) {
  const months = (await getGfLogList({ type: 0, timeYear: '', currentPage: 1, size: 20 })).data.content
  return months.flatMap(({ gfLogVoList }) => gfLogVoList).filter(({ status, payState, createTime }) => status === 0 && payState === 0 && isSince(createTime, earlier))
}

/** What cost points is known by the sum, and by its name where the log has the same one. */
export const paidWith = (points: string, name: string): Pick<Write, 'mark' | 'findExisting'> => ({
  mark: String(Number(points)),
  async findExisting(earlier) {
    const paid = (await spentSince(earlier)).filter(({ payGf }) => hasMark(String(Number(payGf)), earlier))
    return paid.length ? { question: paid.some(({ businessName }) => businessName === name) ? undefined : MAYBE_DONE } : undefined
  },
})
