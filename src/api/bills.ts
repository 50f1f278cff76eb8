import type { EarlierAttempt } from './writes/pendingWrites'
import type { Write } from './writes/write'
import type { Schema } from '@/common/schema'
import { list, record } from '@/common/schema'
import { createLogMonthSchema, moneyLogEntry, POINTS_PAID, POINTS_SPENT, pointsLogEntry } from '@/wire/bank'
import { ajax } from './client'
import { isAfterWrite, matchesSentText, MAYBE_DONE_QUESTION } from './writes/pendingWrites'

export interface BillQuery {
  /** The kind of entries, as the index of the selected tab; 0: all */
  type: number
  /** Year and month to filter by, such as "2027" and "01"; empty for no filter */
  timeYear: string
  timeMonth?: string
  /** The page number, starting at 1 */
  currentPage: number
  size: number
}

const createLogQuery = <Of extends Schema>(url: string, entry: Of) => (query: BillQuery) =>
  ajax({ url, params: { ...query }, needToken: true, reads: record({ content: list(createLogMonthSchema(entry)) }) })

export const getGfLogList = createLogQuery('/gfLog/getGfLogList', pointsLogEntry)
export const getOrderPayLogList = createLogQuery('/orderAmountLog/getOrderPayLogList', moneyLogEntry)

/** Finds the user's points payments since an earlier attempt, among the latest entries of the points log. */
export async function findPointsPaymentsSinceAttempt(earlier: EarlierAttempt) {
  const months = (await getGfLogList({ type: 0, timeYear: '', currentPage: 1, size: 20 })).data.content
  return months.flatMap(({ gfLogVoList }) => gfLogVoList).filter(({ status, payState, createTime }) => status === POINTS_SPENT && payState === POINTS_PAID && isAfterWrite(createTime, earlier))
}

/**
 * Creates the part of a `Write` that looks in the points log for a payment of the same amount since an earlier attempt.
 * If the log has another name than `name` for the payment, it may have bought something else: even on a retry, the user
 * is asked whether to pay again.
 */
export const createDuplicatePointsPaymentCheck = (points: string, name: string): Pick<Write, 'mark' | 'findExisting'> => ({
  mark: String(Number(points)),
  async findExisting(earlier) {
    const paid = (await findPointsPaymentsSinceAttempt(earlier)).filter(({ payGf }) => matchesSentText(String(Number(payGf)), earlier))
    return paid.length ? { question: paid.some(({ businessName }) => businessName === name) ? undefined : MAYBE_DONE_QUESTION } : undefined
  },
})
