import { CHANGED_TICKET, TRAIN_ORDER_STATUS } from '@/wire/trains'

/** The railway's names for the states of orders and tickets */
export const ORDER_NAMES: Record<number, string> = {
  [TRAIN_ORDER_STATUS.holding]: '占座中',
  [TRAIN_ORDER_STATUS.unpaid]: '待支付',
  [TRAIN_ORDER_STATUS.failed]: '占座失败',
  [TRAIN_ORDER_STATUS.cancelled]: '已取消',
  [TRAIN_ORDER_STATUS.issuing]: '出票中',
  [TRAIN_ORDER_STATUS.booked]: '出票成功',
  [TRAIN_ORDER_STATUS.unissued]: '出票失败',
  [TRAIN_ORDER_STATUS.returned]: '已退票',
}

export const TICKET = {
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
  /** Waiting for the ticket that replaces this one */
  changing: 30,
  notChanged: 32,
  changed: 33,
  /** Replaces another ticket */
  fromChange: CHANGED_TICKET,
} as const

export const TICKET_NAMES: Record<number, string> = {
  [TICKET.holding]: '占座中',
  [TICKET.unpaid]: '待支付',
  [TICKET.failed]: '占座失败',
  [TICKET.cancelled]: '已取消',
  [TICKET.issuing]: '出票中',
  [TICKET.booked]: '出票成功',
  [TICKET.unissued]: '出票失败',
  [TICKET.refunding]: '退票中',
  [TICKET.notRefunded]: '退票失败',
  [TICKET.refunded]: '已退票',
  [TICKET.changing]: '改签中',
  [TICKET.notChanged]: '改签失败',
  [TICKET.changed]: '已改签',
  [TICKET.fromChange]: '改签成功',
}
