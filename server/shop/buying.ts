import type { Fields } from '../fields'
import type { Address } from '../world/shop/buyers'
import type { Goods } from '../world/shop/goods'
import type { Order } from '../world/shop/orders'
import type { Sku } from '@/wire/shop'
import { isSame, times, total } from '@/common/sums'
import { chinaTime } from '@/common/time/china'
import { PAY_WITHIN_MS } from '@/wire/bank'
import { MOST_PIECES, ORDER, PAID } from '@/wire/shop'
import { priceChanged } from '../bank/refusals'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { goods, shops, skuOf, specText } from '../world/shop/goods'
import { orders } from '../world/shop/orders'
import { expireOrder } from './orders'

/** What somebody wants to buy */
export interface Wanted {
  one: Readonly<Goods>
  sku: Sku
  quantity: number
}

export function quantityOf(quantity: number): number {
  if (!Number.isInteger(quantity) || quantity < 1 || quantity > MOST_PIECES)
    throw new Refusal('购买数量有误')
  return quantity
}

export function wantedGoods(goodsId: number, skuId: number): Pick<Wanted, 'one' | 'sku'> {
  const one = goods.get(goodsId)
  if (!one?.onSale)
    throw new Refusal('商品已下架')
  const sku = skuOf(one, skuId)
  if (!sku)
    throw new Refusal('所选规格不存在，请重新选择')
  return { one, sku }
}

export const chosenGoods = (fields: Fields, goodsId = fields.number('productId')) => wantedGoods(goodsId, fields.number('skuId', 0))

/** What goods come to, beside what sending them costs */
export const priceOf = (wanted: readonly Wanted[]) => ({
  totalAmount: total(wanted.map(({ sku, quantity }) => times(sku.price, quantity))),
  scorePrice: total(wanted.map(({ sku, quantity }) => times(sku.scorePrice, quantity))),
  shippingFee: total(wanted.map(({ one }) => one.freight)),
})

/** Nobody buys at a price that he hasn't seen. An app that doesn't say what it has shown is asked before it pays. */
export function mustBeSeen(fields: Fields, price: ReturnType<typeof priceOf>): void {
  const changed = (Object.keys(price) as (keyof typeof price)[]).some(name => fields.has(name) && !isSame(fields.number(name), price[name]))
  if (changed)
    throw priceChanged()
}

/** An order keeps everything as it was when it was made. */
export function placeOrder(uid: number, { one, sku, quantity }: Wanted, address: Readonly<Address>): Readonly<Order> {
  const shop = shops.get(one.shopId)!
  const createtime = now()
  const order = orders.add({
    uid,
    sn: '',
    shopId: shop.id,
    shopName: shop.title,
    shopLogo: shop.logo,
    goodsId: one.id,
    goodsName: one.name,
    skuId: sku.skuId,
    skuText: specText(one, sku),
    picture: sku.picUrl || one.pictures[0],
    cash: sku.price,
    points: sku.scorePrice,
    quantity,
    freight: one.freight,
    createtime,
    changetime: createtime,
    status: ORDER.unpaid,
    payStatus: PAID.no,
    addressId: address.id,
    consignee: address.consignee,
    mobile: address.mobile,
    province: address.province,
    city: address.city,
    district: address.district,
    address: address.address,
  })
  expireOrder.at(createtime + PAY_WITHIN_MS, order.id)
  return orders.change(order.id, { sn: chinaTime(createtime).replace(/\D/g, '') + String(order.id).padStart(6, '0') })
}
