import type { Write } from '../writes/write'
import type { Schema } from '@/common/schema'
import type { PageRequest } from '@/frame/pager'
import type { CreatedOrder, ShopOrder } from '@/wire/shop'
import { list } from '@/common/schema'
import { serverNow } from '@/common/time/serverTime'
import { PAYMENT_DEADLINE_MS } from '@/wire/bank'
import { afterSale, createdOrder, createShopPageSchema, orderPreview, SHOP_ORDER_STATUS, SHOP_PAY_STATUS, shopOrder } from '@/wire/shop'
import { isRefusal } from '../client'
import { findCreatedRecordIn, FIRST_APPLICATION_KEPT, forgetAttempts, forgetAttemptsAfterDeletion } from '../writes/pendingWrites'
import { shop } from './client'
import { toCountedPage, toShopPageParams } from './paging'

/** The tabs of the order list: 1 all, 2 unpaid, 3 to be shipped, 4 shipped, 5 received */
export type OrderTab = 1 | 2 | 3 | 4 | 5

/** The price shown to the buyer. If it has changed, the shop rejects the order instead of charging the new price. */
export interface DisplayedPrice {
  totalAmount: string
  scorePrice: string
  shippingFee: string
}

export interface OrderRequest {
  shopId: number
  productId: number
  skuId: number
  purchaseQuantity: number
  skuInfo: string
  sourceType: 'merchant'
  logisticsId: number
}

interface Delivery {
  userAddressId: number
  /** The phone's operating system, or "web" */
  orderSource: string
}

export async function orderList(request: PageRequest, type: OrderTab, keyword?: string) {
  const orders = await toCountedPage(shop({ url: '/api/order/list', method: 'post', data: { type, keyword, ...toShopPageParams(request) }, reads: createShopPageSchema(shopOrder) }))
  forgetAttempts('order')
  return orders
}
/**
 * Creates an order. Earlier attempts without a response that are older than the payment deadline are forgotten first:
 * what they ordered can't be paid any more, so it must not be taken for the new order.
 */
function createShopOrder<Of extends Schema>(name: string, data: object, makes: Write, reads: Of) {
  forgetAttempts('order', ({ at }) => at + PAYMENT_DEADLINE_MS < serverNow())
  return shop({ url: `/api/order/${name}`, method: 'post', data, makes, reads })
}
/** Creates the `makes` of a request that orders these products. */
const createOrderWrite = (productIds: number[], toReply: (orders: CreatedOrder[]) => object): Write => ({
  what: 'order',
  async findExisting(earlier) {
    const { content = [] } = await orderList({ pageNum: 1, pageSize: 20 }, 1)
    const createdOrders = content.filter(one => one.orderStatus !== SHOP_ORDER_STATUS.cancelled && productIds.includes(one.productId) && findCreatedRecordIn([{ createTime: one.createTime }], earlier))
    return createdOrders.length ? { data: toReply(createdOrders) } : undefined
  },
})
export const orderDetail = (orderId: number) => shop({ url: '/api/order/detail', method: 'post', data: { orderId }, reads: shopOrder })
export const orderCreate = (data: OrderRequest & Delivery & DisplayedPrice) => createShopOrder('create', data, createOrderWrite([data.productId], ([order]) => order), createdOrder)
export const orderCartOrder = (ids: string[], userAddressId: string) =>
  shop({ url: '/api/order/cartOrder', method: 'post', data: { ids, userAddressId }, reads: list(orderPreview) })
/** Orders items of the cart; `ids` are those of the items, `productIds` those of their products. */
export const orderorderBatch = (data: Delivery & DisplayedPrice & { ids: string[] }, productIds: number[]) => createShopOrder('orderBatch', data, createOrderWrite(productIds, orders => orders), list(createdOrder))

const checkOrder = async (orderId: number, matches: (order: ShopOrder) => boolean) => matches((await shop({ url: '/api/order/detail', method: 'post', data: { orderId }, reads: shopOrder, quiet: true })).data)
const createOrderAction = (url: string) => (orderId: number) => shop({ url, method: 'post', data: { orderId } })
export const orderCancel = createOrderAction('/api/order/cancel')
export const orderDelete = (orderId: number) => shop({ url: '/api/order/delete', method: 'post', data: { orderId }, isDone: () => checkOrder(orderId, () => false).catch(isRefusal) })
export const orderReceived = createOrderAction('/api/order/received')
/** Tells the shop that an order was paid. Rejects until the bank has confirmed the payment to the shop. */
export const orderPayNotify = createOrderAction('/api/order/payNotify')
export const remindSeller = (orderId: number) => shop({ url: '/api/order/urge', method: 'post', data: { orderId } })
const pendingRefundKey = (orderId: number) => `refund of order ${orderId}`
export const orderCancelApply = (orderId: number) => forgetAttemptsAfterDeletion(pendingRefundKey(orderId), shop({ url: '/api/order/cancelApply', method: 'post', data: { orderId } }))
export const orderUpdateAddress = (orderId: number, addressId: number) => shop({ url: '/api/order/updateAddress', method: 'post', data: { orderId, addressId } })

export interface ReturnRequest {
  orderId: number
  /** One of `REFUND_TYPE` */
  refundType: 1 | 2
  refundAmount: string
  refundReason: string
  /** URLs of pictures that support the request, such as of damaged goods; separated by commas */
  refundImg: string
}

export const orderReturn = (data: ReturnRequest) => shop({
  url: '/api/order/return',
  method: 'post',
  data,
  makes: { what: pendingRefundKey(data.orderId), firstVersionKept: FIRST_APPLICATION_KEPT },
  isDone: () => checkOrder(data.orderId, ({ payStatus }) => payStatus === SHOP_PAY_STATUS.afterSale || payStatus === SHOP_PAY_STATUS.refunded),
})
export const orderGetAfterDetails = (orderId: number) => shop({ url: '/api/order/getAfterDetails', method: 'post', data: { orderId }, reads: afterSale, mayBeEmpty: true })
export const orderComment = (data: { orderId: number, commentRank: number, content: string, contentImg: string[] }) =>
  shop({
    url: '/api/user/comment/evaluate',
    method: 'post',
    data,
    makes: { what: `review of order ${data.orderId}`, firstVersionKept: '刚才的评价已经发布，这次的修改没有保存' },
    isDone: () => checkOrder(data.orderId, ({ commentStatus }) => commentStatus > 0),
  })
