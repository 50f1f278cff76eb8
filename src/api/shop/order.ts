import type { Write } from '../writes/write'
import type { Reader } from '@/common/read'
import type { PageRequest } from '@/frame/pager'
import type { CreatedOrder, ShopOrder } from '@/wire/shop'
import { list } from '@/common/read'
import { serverNow } from '@/common/time/serverTime'
import { PAY_WITHIN_MS } from '@/wire/bank'
import { afterSale, createdOrder, ORDER, orderPreview, PAID, shopOrder, shopPage } from '@/wire/shop'
import { isRefusal } from '../client'
import { clearPending, clearPendingAfter, findPublished, FIRST_APPLICATION_STANDS } from '../writes/pendingWrites'
import { shop } from './client'
import { asked, counted } from './pages'

/** All, unpaid, to be sent, on their way, received */
export type OrderTab = 1 | 2 | 3 | 4 | 5

/** What the buyer has seen it cost: the shop sells at no other price without a word. */
export interface SeenPrice {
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
  /** The phone's system */
  orderSource: string
}

export async function orderList(request: PageRequest, type: OrderTab, keyword?: string) {
  const orders = await counted(shop({ url: '/api/order/list', method: 'post', data: { type, keyword, ...asked(request) }, reads: shopPage(shopOrder) }))
  clearPending('order')
  return orders
}
/** Asks for an order. One that nobody paid in time is none any more, whether its answer came or not. */
function order<Of extends Reader>(name: string, data: object, makes: Write, reads: Of) {
  clearPending('order', ({ at }) => at + PAY_WITHIN_MS < serverNow())
  return shop({ url: `/api/order/${name}`, method: 'post', data, makes, reads })
}
/** Of one product, or of the cart */
const ordered = (product: number | undefined, answer: (orders: CreatedOrder[]) => object): Write => ({
  what: 'order',
  async findExisting(earlier) {
    const { content = [] } = await orderList({ pageNum: 1, pageSize: 20 }, 1)
    const fresh = content.filter(one => one.orderStatus !== ORDER.cancelled && (product ?? one.productId) === one.productId && findPublished([{ createTime: one.createTime }], earlier))
    return fresh.length ? { data: answer(fresh) } : undefined
  },
})
export const orderDetail = (orderId: number) => shop({ url: '/api/order/detail', method: 'post', data: { orderId }, reads: shopOrder })
export const orderCreate = (data: OrderRequest & Delivery & SeenPrice) => order('create', data, ordered(data.productId, ([order]) => order), createdOrder)
export const orderCartOrder = (ids: string[], userAddressId: string) =>
  shop({ url: '/api/order/cartOrder', method: 'post', data: { ids, userAddressId }, reads: list(orderPreview) })
export const orderorderBatch = (data: Delivery & SeenPrice & { ids: string[] }) => order('orderBatch', data, ordered(undefined, orders => orders), list(createdOrder))

const stands = async (orderId: number, isSo: (order: ShopOrder) => boolean) => isSo((await shop({ url: '/api/order/detail', method: 'post', data: { orderId }, reads: shopOrder, quiet: true })).data)
const change = (url: string) => (orderId: number) => shop({ url, method: 'post', data: { orderId } })
export const orderCancel = change('/api/order/cancel')
export const orderDelete = (orderId: number) => shop({ url: '/api/order/delete', method: 'post', data: { orderId }, isDone: () => stands(orderId, () => false).catch(isRefusal) })
export const orderReceived = change('/api/order/received')
/** Reports a payment. The shop believes only its bank: rejects as long as no money has come. */
export const orderPayNotify = change('/api/order/payNotify')
export const orderUrge = (orderId: number) => shop({ url: '/api/order/urge', method: 'post', data: { orderId } })
const refundOf = (orderId: number) => `refund of order ${orderId}`
export const orderCancelApply = (orderId: number) => clearPendingAfter(refundOf(orderId), shop({ url: '/api/order/cancelApply', method: 'post', data: { orderId } }))
export const orderUpdateAddress = (orderId: number, addressId: number) => shop({ url: '/api/order/updateAddress', method: 'post', data: { orderId, addressId } })

export interface ReturnRequest {
  orderId: number
  /** 1: the goods go back, 2: they stay */
  refundType: 1 | 2
  refundAmount: string
  refundReason: string
  /** Addresses with commas between them */
  refundImg: string
}

export const orderReturn = (data: ReturnRequest) => shop({
  url: '/api/order/return',
  method: 'post',
  data,
  makes: { what: refundOf(data.orderId), firstStands: FIRST_APPLICATION_STANDS },
  isDone: () => stands(data.orderId, ({ payStatus }) => payStatus === PAID.afterSale || payStatus === PAID.refunded),
})
export const orderGetAfterDetails = (orderId: number) => shop({ url: '/api/order/getAfterDetails', method: 'post', data: { orderId }, reads: afterSale, mayBeEmpty: true })
export const orderComment = (data: { orderId: number, commentRank: number, content: string, contentImg: string[] }) =>
  shop({
    url: '/api/user/comment/evaluate',
    method: 'post',
    data,
    makes: { what: `review of order ${data.orderId}`, firstStands: '刚才的评价已经发布，这次的修改没有保存' },
    isDone: () => stands(data.orderId, ({ commentStatus }) => commentStatus > 0),
  })
