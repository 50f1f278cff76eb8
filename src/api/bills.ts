import type { EarlierAttempt } from './writes/pendingWrites'
import type { Write } from './writes/write'
import type { Schema } from '@/common/schema'
import { list, record } from '@/common/schema'
import { moneyLogEntry, monthlyLogSchema, pointsLogEntry } from '@/wire/bank'
import { ajax } from './client'
import { isAfterWrite, matchesPendingWrite, MAYBE_DONE } from './writes/pendingWrites'

export interface BillQuery {
  /** The index of the selected tab; 0: all */
  type: number
  /** Year and month, such as "2027" and "01"; both or neither */
  timeYear: string
  timeMonth?: string
  /** Starts at 1 */
  currentPage: number
  size: number
}

const createLogQuery = <Of extends Schema>(url: string, entry: Of) => (query: BillQuery) =>
  ajax({ url, params: { ...query }, needToken: true, reads: record({ content: list(monthlyLogSchema(entry)) }) })

export const getGfLogList = createLogQuery('/gfLog/getGfLogList', pointsLogEntry)
export const getOrderPayLogList = createLogQuery('/orderAmountLog/getOrderPayLogList', moneyLogEntry)

/** The points payments since an earlier attempt, from the points log */
export async function pointsPaymentsSince(earlier: EarlierAttempt) {
  const months = (await getGfLogList({ type: 0, timeYear: '', currentPage: 1, size: 20 })).data.content
  return months.flatMap(({ gfLogVoList }) => gfLogVoList).filter(({ status, payState, createTime }) => status === 0 && payState === 0 && isAfterWrite(createTime, earlier))
}

/** Finds an earlier points payment by its amount. If the log has another name for it, the user is asked. */
export const matchPointsPayment = (points: string, name: string): Pick<Write, 'mark' | 'findExisting'> => ({
  mark: String(Number(points)),
  async findExisting(earlier) {
    const paid = (await pointsPaymentsSince(earlier)).filter(({ payGf }) => matchesPendingWrite(String(Number(payGf)), earlier))
    return paid.length ? { question: paid.some(({ businessName }) => businessName === name) ? undefined : MAYBE_DONE } : undefined
  },
})
