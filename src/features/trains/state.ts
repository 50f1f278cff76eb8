import type { TrainOrder } from '@/wire/trains'
import { CHANGE, ORDER } from '@/wire/trains'

/** How an order stands, at a glance */
export interface OrderState {
  /** busy: the railway works on it; wait: the user has to do something */
  tone: 'busy' | 'wait' | 'good' | 'bad' | 'plain'
  title: string
  text: string
  /** The time in which it has to be paid runs. */
  counts?: boolean
}

const FASTER = '正在为您加快占座中…'

/** What becomes of a change stands before what the order itself has come to. */
const changes: Record<TrainOrder['changePay'], OrderState | undefined> = {
  [CHANGE.holding]: { tone: 'busy', title: '改签占座中99%', text: FASTER },
  [CHANGE.unconfirmed]: { tone: 'wait', title: '改签待确认', text: '', counts: true },
  [CHANGE.issuing]: { tone: 'wait', title: '改签出票中', text: '' },
  [CHANGE.done]: { tone: 'good', title: '您已改签成功', text: '已为您改签成功' },
  [CHANGE.none]: undefined,
}

export function stateOf({ changePay, orderStatus, orderStatusName: title, unFinishedReason }: TrainOrder): OrderState {
  const change = changes[changePay]
  // What is given back is given back, changed or not.
  if (change && orderStatus !== ORDER.returned)
    return change
  switch (orderStatus) {
    case ORDER.holding: return { tone: 'busy', title: '占座中99%', text: FASTER }
    case ORDER.unpaid: return { tone: 'wait', title: '待支付', text: '', counts: true }
    case ORDER.failed:
    case ORDER.unissued: return { tone: 'bad', title, text: unFinishedReason }
    case ORDER.cancelled: return { tone: 'plain', title, text: '订单已取消 您可重新预订' }
    case ORDER.issuing: return { tone: 'good', title, text: '' }
    case ORDER.booked: return { tone: 'good', title, text: '已为您订票成功' }
    default: return { tone: 'plain', title, text: '' }
  }
}

/** What paying now would cost */
export const dueOf = ({ changePay, changePayAmount, totalAmount }: TrainOrder): string | undefined =>
  changePay === CHANGE.none ? totalAmount : changePayAmount ?? totalAmount

const COST_NOTHING: readonly number[] = [ORDER.holding, ORDER.unpaid, ORDER.failed, ORDER.cancelled]
export const hasPrice = ({ orderStatus }: TrainOrder): boolean => !COST_NOTHING.includes(orderStatus)

/** The colour of what the railway calls a ticket's state */
export function nameColour(name: string): string {
  if (name.includes('成功'))
    return 'var(--brand-text)'
  if (name.includes('失败'))
    return 'var(--danger-text)'
  if (name.includes('取消'))
    return 'var(--text-hint)'
  return name.includes('中') ? '#a85600' : 'inherit'
}
