import type { Order } from '../world/shop/orders'
import { ORDER, PAID } from '@/wire/shop'
import { findFile, removeFile } from '../files/store'
import { goods, goodsOf, shops, shopsBy } from '../world/shop/goods'
import { ordersOfShop } from '../world/shop/orders'
import { applications, applicationsOf, liveSellers, shelves } from '../world/shop/sellers'
import { cancelOrder, changeOrder, decideCase, giveBack, isSold, openCaseOf } from './orders'
import { PRIVATE } from './pictures'

/** What was sent arrives; everything else gets its money back. */
function endOrder(order: Readonly<Order>): void {
  if (order.status === ORDER.unpaid)
    return cancelOrder(order)
  if (order.status !== ORDER.paid || !isSold(order))
    return
  const open = openCaseOf(order.id)
  if (open)
    decideCase(open.id)
  else
    giveBack(changeOrder(order.id, { payStatus: PAID.refunded }))
}

/** The account of a seller ends: nobody would send what is ordered from now on. */
export function closeShopsOf(uid: number): void {
  for (const { id } of shopsBy(uid)) {
    shops.change(id, { hasClosed: true, telephone: '', address: '' })
    goodsOf(id).forEach(one => goods.change(one.id, { onSale: false }))
    ordersOfShop(id).forEach(endOrder)
  }
  for (const { id, photoFront, photoBack } of applicationsOf(uid)) {
    [photoFront, photoBack].flatMap(name => findFile(PRIVATE, name) ?? []).forEach(removeFile)
    applications.remove(id)
  }
  liveSellers.remove(uid)
  shelves.remove(uid)
}
