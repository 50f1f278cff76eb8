import type { TrainOrder } from '@/wire/trains'
import { TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS } from '@/wire/trains'

/** How an order's state is displayed: colour, title and text */
export interface OrderBanner {
  /** Determines the banner's colour. "busy" also shows a progress bar, "wait" a clock. */
  tone: 'busy' | 'wait' | 'good' | 'bad' | 'plain'
  title: string
  text: string
  /** Whether to show how much time is left to pay */
  hasCountdown?: boolean
}

const WAITING_TEXT = '正在为您加快占座中…'

/**
 * What is displayed for an order whose tickets are being changed or were changed. It takes precedence over the order's
 * own state.
 */
const TICKET_CHANGE_STATES: Record<TrainOrder['changePay'], OrderBanner | undefined> = {
  [TICKET_CHANGE_STATE.holding]: { tone: 'busy', title: '改签占座中99%', text: WAITING_TEXT },
  [TICKET_CHANGE_STATE.unconfirmed]: { tone: 'wait', title: '改签待确认', text: '', hasCountdown: true },
  [TICKET_CHANGE_STATE.issuing]: { tone: 'wait', title: '改签出票中', text: '' },
  [TICKET_CHANGE_STATE.done]: { tone: 'good', title: '您已改签成功', text: '已为您改签成功' },
  [TICKET_CHANGE_STATE.none]: undefined,
}

export function trainOrderBannerOf({ changePay, orderStatus, orderStatusName: title, unFinishedReason }: TrainOrder): OrderBanner {
  const change = TICKET_CHANGE_STATES[changePay]
  // If the tickets were returned after a change, shows the refund, not the change.
  if (change && orderStatus !== TRAIN_ORDER_STATUS.returned)
    return change
  switch (orderStatus) {
    case TRAIN_ORDER_STATUS.holding: return { tone: 'busy', title: '占座中99%', text: WAITING_TEXT }
    case TRAIN_ORDER_STATUS.unpaid: return { tone: 'wait', title: '待支付', text: '', hasCountdown: true }
    case TRAIN_ORDER_STATUS.failed:
    case TRAIN_ORDER_STATUS.unissued: return { tone: 'bad', title, text: unFinishedReason }
    case TRAIN_ORDER_STATUS.cancelled: return { tone: 'plain', title, text: '订单已取消 您可重新预订' }
    case TRAIN_ORDER_STATUS.issuing: return { tone: 'good', title, text: '' }
    case TRAIN_ORDER_STATUS.booked: return { tone: 'good', title, text: '已为您订票成功' }
    default: return { tone: 'plain', title, text: '' }
  }
}

export const trainPaymentAmountOf = ({ changePay, changePayAmount, totalAmount }: TrainOrder): string | undefined =>
  changePay === TICKET_CHANGE_STATE.none ? totalAmount : changePayAmount ?? totalAmount

const STATES_WITHOUT_PAYMENT: readonly number[] = [TRAIN_ORDER_STATUS.holding, TRAIN_ORDER_STATUS.unpaid, TRAIN_ORDER_STATUS.failed, TRAIN_ORDER_STATUS.cancelled]
/** Whether the user has paid an order, even if the money was refunded later. */
export const isTrainOrderPaid = ({ orderStatus }: TrainOrder): boolean => !STATES_WITHOUT_PAYMENT.includes(orderStatus)

/** Returns the colour for a ticket's state, judged by words in its text: the railway provides no code for it. */
export function ticketStateColour(name: string): string {
  if (name.includes('成功'))
    return 'var(--brand-text)'
  if (name.includes('失败'))
    return 'var(--danger-text)'
  if (name.includes('取消'))
    return 'var(--text-hint)'
  return name.includes('中') ? '#a85600' : 'inherit'
}
