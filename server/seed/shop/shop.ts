/*
 * Seeds the shop area in dependency order: shops and goods first, then their reviews and
 * followers, and last the buyer, whose cart, orders and saved goods point to goods that are
 * already there. Past orders take the same route as real purchases and are moved back in time
 * afterwards.
 */
import { DAY_MS } from '@/common/time/time'
import { SHOP_ORDER_STATUS } from '@/wire/shop'
import { acceptOrRefundPayment } from '../../bank/payments'
import { now } from '../../clock'
import { createUnpaidOrder } from '../../shop/buying'
import { updateShopOrder } from '../../shop/orders'
import { openCashPayment } from '../../shop/paying'
import { users } from '../../world/people'
import { addresses, cartLines } from '../../world/shop/buyers'
import { collectedGoods, goods, shopFans, shops } from '../../world/shop/goods'
import { seedShopsAndGoods } from './goods'
import { seedGoodsReviews } from './reviews'

const BUYER = 1

/** Gives one user addresses, a cart, orders and saved goods, so that each page has something to display. */
function seedBuyer(): void {
  const home = addresses.add({ uid: BUYER, consignee: '陈雨', mobile: '13800000001', province: '浙江省', city: '杭州市', district: '西湖区', address: '文三路138号 桂花苑3幢502室', isDefault: true })
  addresses.add({ uid: BUYER, consignee: '陈雨（公司）', mobile: '13800000001', province: '浙江省', city: '杭州市', district: '上城区', address: '解放东路29号 7楼前台', isDefault: false })

  const all = goods.all().filter(({ onSale }) => onSale)
  // Wraps around, so the fixed positions below also work with a short list: with 50 goods on sale,
  // position 61 is item 11.
  const nth = (at: number) => all[at % all.length]
  // Past orders are paid with cash, so only goods whose first variant costs no points qualify.
  // That is also the variant ordered below.
  const forMoney = all.filter(({ skus: [{ scorePrice }] }) => scorePrice === '0')
  const notOnSale = goods.all().find(({ onSale }) => !onSale)!
  // Quantities alternate between 1 and 2, and the last cart line holds a product that is no longer
  // on sale.
  for (const [at, item] of [nth(4), nth(9), nth(61), notOnSale].entries())
    cartLines.add({ uid: BUYER, goodsId: item.id, skuId: item.skus[0].skuId, quantity: 1 + at % 2 })

  const addPastOrder = (at: number, daysAgo: number, fields: Parameters<typeof updateShopOrder>[1]) => {
    const item = forMoney[at % forMoney.length]
    const order = createUnpaidOrder(BUYER, { item, sku: item.skus[0], quantity: 1 }, home)
    const { info } = openCashPayment([order], 'alipay')
    // The payment is identified by the `order` parameter inside the payment string, as no separate
    // number is used here.
    acceptOrRefundPayment(new URLSearchParams(info).get('order')!)
    // Comes after the payment, so that the status in `fields` has the last word. It also replaces
    // the creation time, which `createUnpaidOrder` set to now.
    updateShopOrder(order.id, { createtime: now() - daysAgo * DAY_MS, ...fields })
  }
  const createShippingFields = (daysAgo: number) => ({ carrier: '云鹿快递', trackingNo: `YL70240${daysAgo}8816`, shippedAt: now() - daysAgo * DAY_MS })
  addPastOrder(33, 12, { status: SHOP_ORDER_STATUS.received, ...createShippingFields(11), receivedAt: now() - 8 * DAY_MS })
  addPastOrder(60, 3, { status: SHOP_ORDER_STATUS.shipped, ...createShippingFields(2) })
  addPastOrder(95, 1, { status: SHOP_ORDER_STATUS.paid })

  // Each number is both a position in the list and an age in hours: item 40 was saved 40 hours
  // ago.
  for (const at of [3, 40, 88, 140, 200])
    collectedGoods.all.add({ uid: BUYER, of: nth(at).id, createtime: now() - at * 3600_000 })
}

export function seedAllShopData(): void {
  seedShopsAndGoods()
  seedGoodsReviews()
  const people = users.all().filter(({ id }) => id <= 60)
  for (const { id, uid } of shops.all()) {
    // Shops with an id divisible by 3 get no followers, since the product then never leaves
    // remainder 1. Shop 2 gets users 2, 5, 8 and so on, without its owner, who followed 3, 20, 37
    // days ago.
    people.filter(person => person.id !== uid && (person.id * id) % 3 === 1)
      .forEach((person, at) => shopFans.all.add({ uid: person.id, of: id, createtime: now() - (at * 17 + 3) * DAY_MS }))
  }
  seedBuyer()
}
