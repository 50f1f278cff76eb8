import { CHANGED_TICKET, ORDER } from '@/wire/trains'

/** How the railway words what has become of an order and its tickets */
export const ORDER_NAMES: Record<number, string> = {
  [ORDER.holding]: '占座中',
  [ORDER.unpaid]: '待支付',
  [ORDER.failed]: '占座失败',
  [ORDER.cancelled]: '已取消',
  [ORDER.issuing]: '出票中',
  [ORDER.booked]: '出票成功',
  [ORDER.unissued]: '出票失败',
  [ORDER.returned]: '已退票',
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
  /** Another one is being got in its place. */
  changing: 30,
  notChanged: 32,
  changed: 33,
  /** Came in the place of another */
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
