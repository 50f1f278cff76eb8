import type { Stored } from './collection'
import { collection } from './collection'

/** What an anchor's broadcasts have earned and is still there, under the user's id */
export const liveAccounts = collection<Stored & { points: string }>('liveAccounts')

export interface IncomeLine extends Stored {
  uid: number
  /** 1 earned, 0 taken out */
  changeType: 0 | 1
  points: string
  time: number
}

export const incomeLines = collection<IncomeLine>('liveIncome')
export const incomeLinesOf = incomeLines.index(({ uid }) => uid)
