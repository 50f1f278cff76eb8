import type { Fields } from '../fields'
import type { Address } from '../world/shop/buyers'
import type { Goods } from '../world/shop/goods'
import type { ShopOrderRecord } from '../world/shop/orders'
import type { Sku } from '@/wire/shop'
import { addAmounts, isSameAmount, multiplyAmount } from '@/common/amounts'
import { formatChinaTime } from '@/common/time/china'
import { PAYMENT_DEADLINE_MS } from '@/wire/bank'
import { MAX_QUANTITY, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { createPriceChangedRefusal } from '../bank/priceChanged'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findSku, formatVariant, goods, shops } from '../world/shop/goods'
import { orders } from '../world/shop/orders'
import { orderExpiry } from './orders'

/** Goods to buy, in the chosen variant and quantity */
export interface Purchase {
  item: Readonly<Goods>
  sku: Sku
  quantity: number
}

export function ensureValidQuantity(quantity: number): number {
  if (!Number.isInteger(quantity) || quantity < 1 || quantity > MAX_QUANTITY)
    throw new Refusal('购买数量有误')
  return quantity
}

export function getVariantOnSale(goodsId: number, skuId: number): Pick<Purchase, 'item' | 'sku'> {
  const item = goods.get(goodsId)
  if (!item?.onSale)
    throw new Refusal('商品已下架')
  const sku = findSku(item, skuId)
  if (!sku)
    throw new Refusal('所选规格不存在，请重新选择')
  return { item, sku }
}

export const getRequestedVariant = (fields: Fields, goodsId = fields.number('productId')) => getVariantOnSale(goodsId, fields.number('skuId', 0))

/** Returns the price of the goods in money and in points, and separately the shipping cost. */
export const sumCashPointsAndShipping = (purchases: readonly Purchase[]) => ({
  totalAmount: addAmounts(purchases.map(({ sku, quantity }) => multiplyAmount(sku.price, quantity))),
  scorePrice: addAmounts(purchases.map(({ sku, quantity }) => multiplyAmount(sku.scorePrice, quantity))),
  shippingFee: addAmounts(purchases.map(({ item }) => item.freight)),
})

/**
 * Throws when a price in the request isn't the current one, because the user saw another price. A price that the
 * request lacks is checked at payment.
 */
export function ensurePriceSeen(fields: Fields, price: ReturnType<typeof sumCashPointsAndShipping>): void {
  const changed = (Object.keys(price) as (keyof typeof price)[]).some(name => fields.has(name) && !isSameAmount(fields.number(name), price[name]))
  if (changed)
    throw createPriceChangedRefusal()
}

/**
 * Creates an order that expires unless it's paid in time. Copies names, prices and address, because the originals may
 * change.
 */
export function createUnpaidOrder(uid: number, { item, sku, quantity }: Purchase, address: Readonly<Address>): Readonly<ShopOrderRecord> {
  const shop = shops.get(item.shopId)!
  const createtime = now()
  const order = orders.add({
    uid,
    sn: '',
    shopId: shop.id,
    shopName: shop.title,
    shopLogo: shop.logo,
    goodsId: item.id,
    goodsName: item.name,
    skuId: sku.skuId,
    skuText: formatVariant(item, sku),
    picture: sku.picUrl || item.pictures[0],
    cash: sku.price,
    points: sku.scorePrice,
    quantity,
    freight: item.freight,
    createtime,
    changetime: createtime,
    status: SHOP_ORDER_STATUS.unpaid,
    payStatus: SHOP_PAY_STATUS.no,
    addressId: address.id,
    consignee: address.consignee,
    mobile: address.mobile,
    province: address.province,
    city: address.city,
    district: address.district,
    address: address.address,
  })
  orderExpiry.scheduleAt(createtime + PAYMENT_DEADLINE_MS, order.id)
  return orders.change(order.id, { sn: formatChinaTime(createtime).replace(/\D/g, '') + String(order.id).padStart(6, '0') })
}
