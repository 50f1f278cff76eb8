import type { PayOutcome } from '../payment/openPaymentPage'
import type { Price } from './prices'
import type { ShopOrder } from '@/wire/shop'
import { createGoodsPayment } from '@/api/goodsPayment'
import { orderPayNotify as notifyPayment } from '@/api/shop/order'
import { addAmounts, isZeroAmount } from '@/common/amounts'
import { hint_text } from '@/frame/overlays'
import { PAYMENT_SPECIES } from '@/wire/bank'
import { SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { openPaymentPage } from '../payment/openPaymentPage'
import { orderPriceWithShipping } from './prices'

type State = Pick<ShopOrder, 'orderStatus' | 'payStatus'>

/** Returns the label of an order's state. A return or refund takes precedence over the state of the shipping. */
export function orderStateLabel({ orderStatus, payStatus }: State, isListed = false): string {
  if (orderStatus !== SHOP_ORDER_STATUS.unpaid && orderStatus !== SHOP_ORDER_STATUS.cancelled) {
    if (payStatus === SHOP_PAY_STATUS.afterSale)
      return '售后中'
    if (payStatus === SHOP_PAY_STATUS.refunded)
      return '已退款'
  }
  const states: Record<number, string> = {
    [SHOP_ORDER_STATUS.unpaid]: '待支付',
    [SHOP_ORDER_STATUS.paid]: '待发货',
    [SHOP_ORDER_STATUS.shipped]: isListed ? '已发货' : '待收货',
    [SHOP_ORDER_STATUS.cancelled]: '已取消',
    [SHOP_ORDER_STATUS.received]: '已签收',
  }
  return states[orderStatus] ?? ''
}

export const ORDER_ACTION = { pay: 1, cancel: 2, remove: 3, address: 4, urge: 5, again: 6, receive: 7, refund: 8, review: 9, afterSale: 10 } as const
export type OrderAction = typeof ORDER_ACTION[keyof typeof ORDER_ACTION]
export interface OrderButton { id: OrderAction, text: string }

const button = (id: OrderAction, text: string): OrderButton => ({ id, text })
const REMOVE = button(ORDER_ACTION.remove, '删除订单')
const AFTER_SALE = button(ORDER_ACTION.afterSale, '查看售后')

/** Returns the buttons for an order's current state. The last one is the most important. */
export function orderButtonsOf({ orderStatus, payStatus, commentStatus, hasAfterSale }: State & Pick<ShopOrder, 'commentStatus' | 'hasAfterSale'>, isListed = false): OrderButton[] {
  const isOpen = orderStatus === SHOP_ORDER_STATUS.unpaid || orderStatus === SHOP_ORDER_STATUS.cancelled
  if (!isOpen && payStatus === SHOP_PAY_STATUS.afterSale)
    return [AFTER_SALE]
  if (!isOpen && payStatus === SHOP_PAY_STATUS.refunded)
    return [REMOVE, AFTER_SALE]
  // After a refused or withdrawn request for a refund, the user can still view it, and can apply again.
  const afterSaleButton = hasAfterSale ? [AFTER_SALE] : []
  switch (orderStatus) {
    case SHOP_ORDER_STATUS.unpaid: return [button(ORDER_ACTION.cancel, '取消订单'), button(ORDER_ACTION.pay, isListed ? '去支付' : '立即支付')]
    case SHOP_ORDER_STATUS.paid: return [...afterSaleButton, button(ORDER_ACTION.refund, '申请退款'), button(ORDER_ACTION.address, '修改地址'), button(ORDER_ACTION.urge, '催发货')]
    case SHOP_ORDER_STATUS.shipped: return [...afterSaleButton, button(ORDER_ACTION.again, '再次购买'), button(ORDER_ACTION.receive, '确认订单')]
    case SHOP_ORDER_STATUS.cancelled: return [REMOVE, button(ORDER_ACTION.again, isListed ? '再买一单' : '再次购买')]
    case SHOP_ORDER_STATUS.received: return [...afterSaleButton, button(ORDER_ACTION.again, '再次购买'), ...commentStatus === 1 ? [] : [button(ORDER_ACTION.review, '去评价')]]
    default: return []
  }
}

export const isPaidFor = ({ orderStatus, payStatus }: State): boolean => orderStatus !== SHOP_ORDER_STATUS.unpaid && orderStatus !== SHOP_ORDER_STATUS.cancelled && payStatus >= SHOP_PAY_STATUS.yes

/** Adds up the prices of several orders, including shipping. */
export function sumOrderPrices(orders: readonly Pick<ShopOrder, 'totalAmount' | 'scorePrice' | 'shippingFee'>[]): Price {
  const prices = orders.map(orderPriceWithShipping)
  return { cash: addAmounts(prices.map(({ cash }) => cash)), points: addAmounts(prices.map(({ points }) => points)) }
}

/** Whether an order's price in points is still unpaid. It must be paid before the part in money. */
export const owesPoints = ({ scorePrice, scorePaid }: ShopOrder): boolean => !scorePaid && !isZeroAmount(scorePrice)

/** Tells the shop's server that an order was paid, and shows the user whether that succeeded. Rejects if it didn't. */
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

/** Opens the payment page for the price in money of several orders. Their price in points must be paid before. */
export function payOrdersWithMoney(orders: readonly ShopOrder[]): Promise<PayOutcome> {
  const { cash } = sumOrderPrices(orders)
  return openPaymentPage({ species: PAYMENT_SPECIES.goods, money: cash, order: channel => createGoodsPayment(orders.map(({ orderId }) => orderId), cash, channel) })
}
