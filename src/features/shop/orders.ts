import type { PayOutcome } from '../payment/pay'
import type { Price } from './prices'
import type { ShopOrder } from '@/wire/shop'
import { createGoodsPayment } from '@/api/goodsPayment'
import { orderPayNotify as notifyPayment } from '@/api/shop/order'
import { isNothing, total } from '@/common/sums'
import { hint_text } from '@/frame/overlays'
import { SPECIES } from '@/wire/bank'
import { ORDER, PAID } from '@/wire/shop'
import { pay } from '../payment/pay'
import { toPay } from './prices'

type State = Pick<ShopOrder, 'orderStatus' | 'payStatus'>

/** After-sales tell more than where the parcel is. */
export function stateOf({ orderStatus, payStatus }: State, isListed = false): string {
  if (orderStatus !== ORDER.unpaid && orderStatus !== ORDER.cancelled) {
    if (payStatus === PAID.afterSale)
      return '售后中'
    if (payStatus === PAID.refunded)
      return '已退款'
  }
  const states: Record<number, string> = {
    [ORDER.unpaid]: '待支付',
    [ORDER.paid]: '待发货',
    [ORDER.shipped]: isListed ? '已发货' : '待收货',
    [ORDER.cancelled]: '已取消',
    [ORDER.received]: '已签收',
  }
  return states[orderStatus] ?? ''
}

export const ACTION = { pay: 1, cancel: 2, remove: 3, address: 4, urge: 5, again: 6, receive: 7, refund: 8, review: 9, afterSale: 10 } as const
export type OrderAction = typeof ACTION[keyof typeof ACTION]
export interface OrderButton { id: OrderAction, text: string }

const button = (id: OrderAction, text: string): OrderButton => ({ id, text })
const REMOVE = button(ACTION.remove, '删除订单')
const AFTER_SALE = button(ACTION.afterSale, '查看售后')

/** What can be done with an order now; the last one is what most want. */
export function buttonsOf({ orderStatus, payStatus, commentStatus, hasAfterSale }: State & Pick<ShopOrder, 'commentStatus' | 'hasAfterSale'>, isListed = false): OrderButton[] {
  const isOpen = orderStatus === ORDER.unpaid || orderStatus === ORDER.cancelled
  if (!isOpen && payStatus === PAID.afterSale)
    return [AFTER_SALE]
  if (!isOpen && payStatus === PAID.refunded)
    return [REMOVE, AFTER_SALE]
  // Refused or taken back, it can still be read, and asked for again.
  const earlier = hasAfterSale ? [AFTER_SALE] : []
  switch (orderStatus) {
    case ORDER.unpaid: return [button(ACTION.cancel, '取消订单'), button(ACTION.pay, isListed ? '去支付' : '立即支付')]
    case ORDER.paid: return [...earlier, button(ACTION.refund, '申请退款'), button(ACTION.address, '修改地址'), button(ACTION.urge, '催发货')]
    case ORDER.shipped: return [...earlier, button(ACTION.again, '再次购买'), button(ACTION.receive, '确认订单')]
    case ORDER.cancelled: return [REMOVE, button(ACTION.again, isListed ? '再买一单' : '再次购买')]
    case ORDER.received: return [...earlier, button(ACTION.again, '再次购买'), ...commentStatus === 1 ? [] : [button(ACTION.review, '去评价')]]
    default: return []
  }
}

export const isPaidFor = ({ orderStatus, payStatus }: State): boolean => orderStatus !== ORDER.unpaid && orderStatus !== ORDER.cancelled && payStatus >= PAID.yes

/** What several orders come to together */
export function sumOf(orders: readonly Pick<ShopOrder, 'totalAmount' | 'scorePrice' | 'shippingFee'>[]): Price {
  const prices = orders.map(toPay)
  return { cash: total(prices.map(({ cash }) => cash)), points: total(prices.map(({ points }) => points)) }
}

/** Whose points are still to come: they go first. */
export const owesPoints = ({ scorePrice, scorePaid }: ShopOrder): boolean => !scorePaid && !isNothing(scorePrice)

/** Reports that an order was paid, and tells the user what the shop says to it. */
export async function orderPayNotify(orderId: number): Promise<void> {
  try {
    await notifyPayment(orderId)
  }
  catch (error) {
    hint_text('支付失败')
    throw error
  }
  hint_text('支付成功', 'success')
}

export function payMoney(orders: readonly ShopOrder[]): Promise<PayOutcome> {
  const { cash } = sumOf(orders)
  return pay({ species: SPECIES.goods, money: cash, order: channel => createGoodsPayment(orders.map(({ orderId }) => orderId), cash, channel) })
}
