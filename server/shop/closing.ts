import type { ShopOrderRecord } from '../world/shop/orders'
import { SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { findFile, removeFile } from '../files/store'
import { goods, goodsOf, shops, shopsOfSeller } from '../world/shop/goods'
import { ordersOfShop } from '../world/shop/orders'
import { liveSellers, liveShelves, sellerApplications, sellerApplicationsOf } from '../world/shop/sellers'
import { cancelUnpaidShopOrder, countsAsSold, decideRefundRequest, findOpenRefundRequest, refundPointsAndCash, updateShopOrder } from './orders'
import { PRIVATE_FOLDER } from './pictures'

/** Ends an order of a closing shop: cancels it if it's unpaid, and refunds it if it's paid but not shipped. */
function endOrder(order: Readonly<ShopOrderRecord>): void {
  if (order.status === SHOP_ORDER_STATUS.unpaid)
    return cancelUnpaidShopOrder(order)
  if (order.status !== SHOP_ORDER_STATUS.paid || !countsAsSold(order))
    return
  const openRequest = findOpenRefundRequest(order.id)
  if (openRequest)
    decideRefundRequest(openRequest.id)
  else
    refundPointsAndCash(updateShopOrder(order.id, { payStatus: SHOP_PAY_STATUS.refunded }))
}

/**
 * Closes a seller's shops when the account is cancelled. Ends their open orders and deletes the documents of the
 * seller's applications.
 */
export function closeShopsAndRefundOrders(uid: number): void {
  for (const { id } of shopsOfSeller(uid)) {
    shops.change(id, { hasClosed: true, telephone: '', address: '' })
    goodsOf(id).forEach(one => goods.change(one.id, { onSale: false }))
    ordersOfShop(id).forEach(endOrder)
  }
  for (const { id, photoFront, photoBack } of sellerApplicationsOf(uid)) {
    [photoFront, photoBack].flatMap(name => findFile(PRIVATE_FOLDER, name) ?? []).forEach(removeFile)
    sellerApplications.remove(id)
  }
  liveSellers.remove(uid)
  liveShelves.remove(uid)
}
