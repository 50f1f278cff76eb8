import Big from 'big.js'
import { LUCKY, PACKET_LIMITS } from '@/wire/redPacket'

export interface Typed {
  kind: number
  count: string
  amount: string
  members: number
}

export type Breach = 'count' | 'amount'

const { total: MOST_TOTAL, least: LEAST, most: MOST, shares: MOST_SHARES } = PACKET_LIMITS
const sumOf = (text: string) => new Big(/^\d+(?:\.\d*)?$|^\.\d+$/.test(text) ? text : 0)

/** What of a typed text is an amount. A share is never finer than a hundredth; a total is rounded. */
export function amountIn(text: string, kind: number): string {
  const amount = text.replace(/[^\d.]/g, '').replace(/^(\d*\.\d*)\..*$/, '$1')
  return kind === LUCKY ? amount : amount.replace(/(\.\d\d)\d+$/, '$1')
}

/** What a packet comes to: a lucky one is typed whole, of the others one share. */
export function totalOf({ kind, count, amount }: Typed): string {
  const sum = sumOf(amount)
  return (kind === LUCKY ? sum : sum.times(Number(count) || 0)).round(2, Big.roundHalfUp).toFixed(2)
}

const mostShares = (members: number): number => Math.min(members, MOST_SHARES)

interface Warning {
  text: string
  field: Breach
}

/** The first limit that is broken. While no count is typed no share is too small, and any sum is too large. */
export function breachIn(typed: Typed): Warning | undefined {
  const count = Number(typed.count) || 0
  const total = new Big(totalOf(typed))
  const most = mostShares(typed.members)
  const warnings: [boolean, string, Breach][] = [
    [count > most, `红包个数不可超过${most}个`, 'count'],
    [total.gt(MOST_TOTAL), `单次总额不可超过${MOST_TOTAL}个`, 'amount'],
    [count > 0 && total.lt(new Big(LEAST).times(count)), `单个红包额度不可低于${LEAST}个`, 'amount'],
    [total.gt(new Big(MOST).times(count)), `单个红包额度不可超过${MOST}个`, 'amount'],
  ]
  const found = warnings.find(([broken]) => broken)
  return found && { text: found[1], field: found[2] }
}

/** Why a packet can't be sent as it is; nothing when it can */
export function objection(typed: Typed): string {
  const breach = breachIn(typed)
  if (!Number(typed.count))
    return '请输入红包个数'
  if (breach?.field === 'count')
    return breach.text
  if (sumOf(typed.amount).eq(0))
    return '请输入红包工分'
  return breach?.text ?? ''
}
