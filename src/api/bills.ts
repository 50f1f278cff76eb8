import type { Making } from './once'
import type { Reader } from '@/common/read'
import { list, record } from '@/common/read'
import { moneyLogEntry, monthOf, pointsLogEntry } from '@/wire/bank'
import { findIn } from './begun'
import { ajax } from './client'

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

/** What cost points stands in their log. */
export const paidWith = (points: string): Pick<Making, 'mark' | 'look'> => ({
  mark: String(Number(points)),
  async look(earlier) {
    const months = (await getGfLogList({ type: 0, timeYear: '', currentPage: 1, size: 20 })).data.content
    const paid = months.flatMap(({ gfLogVoList }) => gfLogVoList).filter(({ status, payState }) => status === 0 && payState === 0)
    return findIn(paid.map(({ payGf, createTime }) => ({ text: String(Number(payGf)), createTime })), earlier)
  },
})
