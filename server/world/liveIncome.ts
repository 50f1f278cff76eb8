import type { Stored } from './collection'
import { defineCollection } from './collection'

/** Points that an anchor has earned and not withdrawn yet. The id is the user's id. */
export const liveAccounts = defineCollection<Stored & { points: string }>('liveAccounts')

export interface IncomeLogRecord extends Stored {
  uid: number
  /** 1: the anchor has earned the points, 0: withdrawn them */
  changeType: 0 | 1
  points: string
  time: number
}

export const incomeLog = defineCollection<IncomeLogRecord>('liveIncome')
export const incomeLogOf = incomeLog.index(({ uid }) => uid)
