import type { Reader } from '@/common/read'
import { list, record } from '@/common/read'
import { moneyLogEntry, monthOf, pointsLogEntry } from '@/wire/bank'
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
