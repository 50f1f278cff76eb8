import type { PageParams } from '@/frame/stack/urls'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { PAYMENT_SPECIES } from '@/wire/bank'

const UNPAID_TAB = 2

/**
 * The page from which the user can start paying again, by kind of purchase; usually it lists the unpaid orders. It
 * opens when the payment page was reloaded and no longer knows its order.
 */
export const UNPAID_ORDER_PAGES: Record<number, [url: string, params?: PageParams] | undefined> = {
  [PAYMENT_SPECIES.train]: ['/pages/ticket/order_list'],
  [PAYMENT_SPECIES.hotel]: ['/pages/mini_program/index', { id: MINI_PROGRAMS.hotel }],
  [PAYMENT_SPECIES.membership]: ['/pages/vip/index'],
  [PAYMENT_SPECIES.goods]: ['/pages/live_goods/order_list', { type: UNPAID_TAB }],
  [PAYMENT_SPECIES.idleGoods]: ['/pages/mini_program/index', { id: MINI_PROGRAMS.idleGoods }],
}
