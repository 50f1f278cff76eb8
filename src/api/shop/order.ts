import type { PageRequest } from '@/frame/pager'
import { list } from '@/common/read'
import { afterSale, createdOrder, orderPreview, shopOrder, shopPage } from '@/wire/shop'
import { set, shop } from './client'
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

export const orderList = (request: PageRequest, type: OrderTab, keyword?: string) =>
  counted(shop({ url: '/api/order/list', method: 'post', data: { type, keyword, ...asked(request) }, reads: shopPage(shopOrder) }))
export const orderDetail = (orderId: number) => shop({ url: '/api/order/detail', method: 'post', data: { orderId }, reads: shopOrder })
export const orderCreate = (data: OrderRequest & Delivery & SeenPrice) => shop({ url: '/api/order/create', method: 'post', data, reads: createdOrder })
export const orderCartOrder = (ids: string[], userAddressId: string) =>
  shop({ url: '/api/order/cartOrder', method: 'post', data: { ids, userAddressId }, reads: list(orderPreview) })
export const orderorderBatch = (data: Delivery & SeenPrice & { ids: string[] }) =>
  shop({ url: '/api/order/orderBatch', method: 'post', data, reads: list(createdOrder) })

const change = (url: string) => (orderId: number) => shop({ url, method: 'post', data: { orderId } })
export const orderCancel = change('/api/order/cancel')
export const orderDelete = change('/api/order/delete')
export const orderReceived = change('/api/order/received')
export const orderUrge = (orderId: number) => set('/api/order/urge', { orderId })
export const orderCancelApply = (orderId: number) => set('/api/order/cancelApply', { orderId })
export const orderUpdateAddress = (orderId: number, addressId: number) => set('/api/order/updateAddress', { orderId, addressId })

export interface ReturnRequest {
  orderId: number
  /** 1: the goods go back, 2: they stay */
  refundType: 1 | 2
  refundAmount: string
  refundReason: string
  /** Addresses with commas between them */
  refundImg: string
}

/** `number` names the application: one that was taken back can be filed again with the same words. */
export const orderReturn = (data: ReturnRequest, number: string) => shop({ url: '/api/order/return', method: 'post', data, number })
export const orderGetAfterDetails = (orderId: number) => shop({ url: '/api/order/getAfterDetails', method: 'post', data: { orderId }, reads: afterSale, mayBeEmpty: true })
export const orderComment = (data: { orderId: number, commentRank: number, content: string, contentImg: string[] }) =>
  shop({ url: '/api/user/comment/evaluate', method: 'post', data })
