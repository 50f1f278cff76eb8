import type { SignedInRequest } from '../kernel'
import type { Address, CartLine } from '../world/shop/buyers'
import type { ShopOrderRecord } from '../world/shop/orders'
import { Refusal } from '../refusal'
import { addresses, cartLines } from '../world/shop/buyers'
import { orders } from '../world/shop/orders'

/**
 * Returns an address of the user. Throws for somebody else's as if it didn't exist, like the functions for cart items
 * and orders.
 */
export function getOwnAddress({ actor }: Pick<SignedInRequest, 'actor'>, id: number): Readonly<Address> {
  const address = addresses.get(id)
  if (address?.uid !== actor.id)
    throw new Refusal('收货地址不存在，请重新选择')
  return address
}

export function getOwnCartItem({ actor }: Pick<SignedInRequest, 'actor'>, id: number): Readonly<CartLine> {
  const line = cartLines.get(id)
  if (line?.uid !== actor.id)
    throw new Refusal('购物车已更新，请刷新后重试')
  return line
}

export function getOwnOrder({ actor, fields }: SignedInRequest): Readonly<ShopOrderRecord> {
  const order = orders.get(fields.number('orderId'))
  if (order?.uid !== actor.id || order.removed)
    throw new Refusal('订单不存在')
  return order
}
