import type { Order } from '../world/shop/orders'
import { SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { findFile, removeFile } from '../files/store'
import { goods, goodsOf, shops, shopsOfSeller } from '../world/shop/goods'
import { ordersOfShop } from '../world/shop/orders'
import { applications, applicationsOf, liveSellers, liveShelves } from '../world/shop/sellers'
import { cancelOrder, changeOrder, countsAsSold, decideRefundRequest, openAfterSaleOf, refundOrder } from './orders'
import { PRIVATE_FOLDER } from './pictures'

/** Ends an order of a closing shop. Shipped goods still arrive; all other orders are refunded. */
function endOrder(order: Readonly<Order>): void {
  if (order.status === SHOP_ORDER_STATUS.unpaid)
    return cancelOrder(order)
  if (order.status !== SHOP_ORDER_STATUS.paid || !countsAsSold(order))
    return
  const open = openAfterSaleOf(order.id)
  if (open)
    decideRefundRequest(open.id)
  else
    refundOrder(changeOrder(order.id, { payStatus: SHOP_PAY_STATUS.refunded }))
}

/** Closes a seller's shops when the account is cancelled, and deletes the documents of their applications. */
export function closeShopsOf(uid: number): void {
  for (const { id } of shopsOfSeller(uid)) {
    shops.change(id, { hasClosed: true, telephone: '', address: '' })
    goodsOf(id).forEach(one => goods.change(one.id, { onSale: false }))
    ordersOfShop(id).forEach(endOrder)
  }
  for (const { id, photoFront, photoBack } of applicationsOf(uid)) {
    [photoFront, photoBack].flatMap(name => findFile(PRIVATE_FOLDER, name) ?? []).forEach(removeFile)
    applications.remove(id)
  }
  liveSellers.remove(uid)
  liveShelves.remove(uid)
}
