import Big from 'big.js'
import { RANDOM_SHARES, RED_PACKET_LIMITS } from '@/wire/redPacket'

export interface RedPacketForm {
  kind: number
  count: string
  amount: string
  members: number
}

export type InvalidField = 'count' | 'amount'

const { total: MAX_TOTAL, least: MIN_SHARE, most: MAX_SHARE, shares: MAX_SHARES } = RED_PACKET_LIMITS
const parseAmount = (text: string) => new Big(/^\d+(?:\.\d*)?$|^\.\d+$/.test(text) ? text : 0)

/** Removes everything from a typed amount that can't be part of a number. Equal shares keep at most two decimals. */
export function cleanAmount(text: string, kind: number): string {
  const amount = text.replace(/[^\d.]/g, '').replace(/^(\d*\.\d*)\..*$/, '$1')
  return kind === RANDOM_SHARES ? amount : amount.replace(/(\.\d\d)\d+$/, '$1')
}

/**
 * Returns the total of a red packet. For random shares the user enters the total, otherwise the amount of one share.
 */
export function calculateRedPacketTotal({ kind, count, amount }: RedPacketForm): string {
  const sum = parseAmount(amount)
  return (kind === RANDOM_SHARES ? sum : sum.times(Number(count) || 0)).round(2, Big.roundHalfUp).toFixed(2)
}

const maxSharesFor = (members: number): number => Math.min(members, MAX_SHARES)

interface Warning {
  text: string
  field: InvalidField
}

/**
 * Returns the message and the field of the first limit that the form exceeds. The total may be at most the maximum per
 * share times the number of shares, so any total exceeds it until that number is entered.
 */
export function findExceededLimit(typed: RedPacketForm): Warning | undefined {
  const count = Number(typed.count) || 0
  const total = new Big(calculateRedPacketTotal(typed))
  const maxShares = maxSharesFor(typed.members)
  const warnings: [boolean, string, InvalidField][] = [
    [count > maxShares, `红包个数不可超过${maxShares}个`, 'count'],
    [total.gt(MAX_TOTAL), `单次总额不可超过${MAX_TOTAL}个`, 'amount'],
    [count > 0 && total.lt(new Big(MIN_SHARE).times(count)), `单个红包额度不可低于${MIN_SHARE}个`, 'amount'],
    [total.gt(new Big(MAX_SHARE).times(count)), `单个红包额度不可超过${MAX_SHARE}个`, 'amount'],
  ]
  const exceededLimit = warnings.find(([broken]) => broken)
  return exceededLimit && { text: exceededLimit[1], field: exceededLimit[2] }
}

/** Returns why the red packet can't be sent, or '' if it can. */
export function findValidationError(typed: RedPacketForm): string {
  const exceededLimit = findExceededLimit(typed)
  if (!Number(typed.count))
    return '请输入红包个数'
  if (exceededLimit?.field === 'count')
    return exceededLimit.text
  if (parseAmount(typed.amount).eq(0))
    return '请输入红包工分'
  return exceededLimit?.text ?? ''
}
