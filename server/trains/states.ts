import { CHANGED_TICKET, TRAIN_ORDER_STATUS } from '@/wire/trains'

/** The railway's names for the states of an order, as the app displays them */
export const ORDER_STATUS_NAMES: Record<number, string> = {
  [TRAIN_ORDER_STATUS.holding]: '占座中',
  [TRAIN_ORDER_STATUS.unpaid]: '待支付',
  [TRAIN_ORDER_STATUS.failed]: '占座失败',
  [TRAIN_ORDER_STATUS.cancelled]: '已取消',
  [TRAIN_ORDER_STATUS.issuing]: '出票中',
  [TRAIN_ORDER_STATUS.booked]: '出票成功',
  [TRAIN_ORDER_STATUS.unissued]: '出票失败',
  [TRAIN_ORDER_STATUS.returned]: '已退票',
}

export const TICKET_STATUS = {
  holding: 1,
  unpaid: 2,
  failed: 3,
  cancelled: 5,
  issuing: 7,
  booked: 8,
  unissued: 9,
  refunding: 21,
  notRefunded: 22,
  refunded: 23,
  /** The user is changing this ticket, and the one that replaces it isn't issued yet. */
  changing: 30,
  notChanged: 32,
  changed: 33,
  /** A valid ticket that was issued in place of a changed one */
  fromChange: CHANGED_TICKET,
} as const

export const TICKET_STATUS_NAMES: Record<number, string> = {
  [TICKET_STATUS.holding]: '占座中',
  [TICKET_STATUS.unpaid]: '待支付',
  [TICKET_STATUS.failed]: '占座失败',
  [TICKET_STATUS.cancelled]: '已取消',
  [TICKET_STATUS.issuing]: '出票中',
  [TICKET_STATUS.booked]: '出票成功',
  [TICKET_STATUS.unissued]: '出票失败',
  [TICKET_STATUS.refunding]: '退票中',
  [TICKET_STATUS.notRefunded]: '退票失败',
  [TICKET_STATUS.refunded]: '已退票',
  [TICKET_STATUS.changing]: '改签中',
  [TICKET_STATUS.notChanged]: '改签失败',
  [TICKET_STATUS.changed]: '已改签',
  [TICKET_STATUS.fromChange]: '改签成功',
}
