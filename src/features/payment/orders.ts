import type { PageParams } from '@/frame/stack/address'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { SPECIES } from '@/wire/bank'

const UNPAID = 2

/** Where an order that isn't paid yet waits for its buyer, by what it is for */
export const ORDERS_OF: Record<number, [url: string, params?: PageParams] | undefined> = {
  [SPECIES.train]: ['/pages/ticket/order_list'],
  [SPECIES.hotel]: ['/pages/mini_program/index', { id: MINI_PROGRAMS.hotel }],
  [SPECIES.membership]: ['/pages/vip/index'],
  [SPECIES.goods]: ['/pages/live_goods/order_list', { type: UNPAID }],
  [SPECIES.idleGoods]: ['/pages/mini_program/index', { id: MINI_PROGRAMS.idleGoods }],
}
