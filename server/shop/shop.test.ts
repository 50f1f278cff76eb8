import type { Phone, TestServer } from '../testing'
import type { CartItem, CreatedOrder, Product, ShopOrder } from '@/wire/shop'
import Big from 'big.js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { get_encryption } from '@/common/account/encryption'
import { AFTER_SALE_STATUS, GOODS_ORDER, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { moneyLogOf } from '../bank/payments'
import { getOrCreateAesKey } from '../settings'
import { startTestServer } from '../testing'
import { linkedPartnerOf, partners } from '../world/partners'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const POINTS = 100_000

let server: TestServer
let lastNumber = 13_400_000_000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

interface Buyer {
  id: number
  phone: Phone
  addressId: number
}

async function newBuyer(name = '买家'): Promise<Buyer> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, points: POINTS })
  phone.token = token
  await phone.enterShop()
  await phone.post('/shop/api/user/address/create', { consignee: name, mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', address: '文三路1号', isDefault: 1 })
  const { data } = await phone.get('/shop/api/user/address/list?page=1&size=10')
  return { id: user.id, phone, addressId: data.records[0].addressId }
}

/**
 * Sends a request, and repeats it with a new ticket if the old one has expired: tickets are valid for minutes, and the
 * tests move the clock by days.
 */
async function ask({ phone }: Buyer, path: string, body?: object) {
  const once = () => phone.request(body ? 'POST' : 'GET', `/shop/api/${path}`, body)
  const reply = await once()
  if (reply.code !== 401)
    return reply
  await phone.enterShop()
  return once()
}
const shop = async <T = any>(buyer: Buyer, path: string, body?: object): Promise<T> => {
  const { code, data, message } = await ask(buyer, path, body)
  expect(code, `${path}: ${message}`).toBe(0)
  return data
}
const codeOf = async (buyer: Buyer, path: string, body: object) => (await ask(buyer, path, body)).code
const later = (ms: number) => server.phone().post('/dev/clock', { ms })

const find = async (buyer: Buyer, keyword: string): Promise<Product> =>
  (await shop(buyer, `product/product/list?page=1&size=1&productStatus=1&keyword=${encodeURIComponent(keyword)}`)).records[0]
const [PLAIN, FOR_BOTH, FOR_POINTS] = ['高温白瓷马克杯', '晨光手冲咖啡豆', '茉莉绿茶 随身罐']

async function order(buyer: Buyer, keyword: string, purchaseQuantity = 1): Promise<number> {
  const { productId } = await find(buyer, keyword)
  const { orderId } = await shop<CreatedOrder>(buyer, 'order/create', { productId, skuId: productId * 100 + 1, purchaseQuantity, userAddressId: buyer.addressId })
  return orderId
}
const read = (buyer: Buyer, orderId: number) => shop<ShopOrder>(buyer, 'order/detail', { orderId })

const balance = async ({ id }: Buyer): Promise<string> => (await server.phone().get(`/dev/purse?userId=${id}`)).data.points

async function payPoints({ phone }: Buyer, orderIds: number[], price: number) {
  const { data: { gfPriceEnd } } = await phone.get(`/kvt/getGfServiceRate?gfPrice=${price}`)
  return phone.post('/kvt/payGoodsOrder', { orderIds, gfPricePay: gfPriceEnd, payPassword: get_encryption('123456', getOrCreateAesKey()) })
}

/** Opens the payment app; returns a function that finishes the payment there. */
async function openCashier({ phone }: Buyer, orderIds: number[]): Promise<((way: string) => Promise<unknown>) | undefined> {
  const { code, data } = await phone.post('/aliPay/createPayOrder', { orderType: GOODS_ORDER, orderIds, paymentType: 'alipay' })
  const secret = new URLSearchParams(data).get('order')
  return code === 200 ? way => phone.post('/dev/charge', { order: secret, way }) : undefined
}
const payMoney = async (buyer: Buyer, orderIds: number[]) => (await openCashier(buyer, orderIds))!('pay')

it('identifies buyers by their ticket alone, and hides other users\' data', async () => {
  const [anna, bo] = [await newBuyer('安娜'), await newBuyer('博文')]
  const orderId = await order(anna, PLAIN)
  const { productId } = await find(anna, PLAIN)
  await shop(anna, 'cart/cart/addToCart', { productId, skuId: productId * 100 + 1, quantity: 1 })
  const [line] = Object.values((await shop(anna, 'cart/cart/list', { page: 1, size: 50 })).data as Record<string, CartItem[]>).flat()

  const stranger = await server.phone(anna.phone.token).get('/shop/api/cart/cart/getCount')
  expect(stranger.status).toBe(401)

  for (const [path, body] of [
    ['order/detail', { orderId }],
    ['order/cancel', { orderId }],
    ['order/delete', { orderId }],
    ['order/updateAddress', { orderId, addressId: bo.addressId }],
    ['order/return', { orderId, refundType: 2, refundReason: '不想要了' }],
    ['order/getAfterDetails', { orderId }],
    ['cart/cart/updateItem', { cartId: line.cartId, skuId: line.skuId, quantity: 5 }],
    ['order/cartOrder', { ids: [line.cartId], userAddressId: bo.addressId }],
    ['user/address/update', { addressId: anna.addressId, consignee: '别人', mobile: '13800000000', province: '浙江省', address: '1号' }],
    ['order/create', { productId, skuId: productId * 100 + 1, purchaseQuantity: 1, userAddressId: anna.addressId }],
  ] as const)
    expect(await codeOf(bo, path, body), path).not.toBe(0)
  await shop(bo, 'cart/cart/removeItem', { cartIds: [line.cartId] })
  await shop(bo, 'user/address/del', { id: anna.addressId })
  expect(await shop(anna, 'cart/cart/getCount')).toBe(1)
  expect((await shop(anna, 'user/address/list')).total).toBe(1)
  expect((await payPoints(bo, [orderId], 10)).code).not.toBe(200)
  expect(await openCashier(bo, [orderId])).toBeUndefined()
  expect((await shop(bo, 'order/list', { type: 1, page: 1, size: 10 })).total).toBe(0)
})

it('sells only existing goods, in whole pieces and at the displayed price', async () => {
  const buyer = await newBuyer()
  const { productId } = await find(buyer, PLAIN)
  const wanted = { productId, skuId: productId * 100 + 1, purchaseQuantity: 3, userAddressId: buyer.addressId }
  for (const wrong of [{ purchaseQuantity: -1 }, { purchaseQuantity: 0 }, { purchaseQuantity: 1.5 }, { purchaseQuantity: 1e9 }, { skuId: 0 }, { skuId: 1 }])
    expect(await codeOf(buyer, 'order/create', { ...wanted, ...wrong }), JSON.stringify(wrong)).not.toBe(0)

  const { orderId } = await shop<CreatedOrder>(buyer, 'order/create', { ...wanted, totalAmount: '59.7', scorePrice: '0', shippingFee: '0' })
  await server.phone().post('/dev/shop/price', { productId, price: '25', scorePrice: '0' })
  expect(await codeOf(buyer, 'order/create', { ...wanted, totalAmount: '59.7', scorePrice: '0', shippingFee: '0' })).toBe(409)
  expect(await read(buyer, orderId)).toMatchObject({ totalAmount: '59.7', skuAmount: '19.9' })

  await server.phone().post('/dev/shop/sale', { productId, on: false })
  expect(await codeOf(buyer, 'order/create', wanted)).not.toBe(0)
  await server.phone().post('/dev/shop/sale', { productId, on: true })
  await server.phone().post('/dev/shop/price', { productId, price: '19.9', scorePrice: '0' })
})

it('merges equal variants in the cart, creates an order for each item, and charges them together', async () => {
  const buyer = await newBuyer()
  for (const keyword of [PLAIN, FOR_BOTH, PLAIN]) {
    const { productId } = await find(buyer, keyword)
    await shop(buyer, 'cart/cart/addToCart', { productId, skuId: productId * 100 + 1, quantity: 2 })
  }
  const lines = Object.values((await shop(buyer, 'cart/cart/list', { page: 1, size: 50 })).data as Record<string, CartItem[]>).flat()
  expect(lines.map(({ quantity }) => quantity).sort()).toEqual([2, 4])

  const created = await shop<CreatedOrder[]>(buyer, 'order/orderBatch', { ids: lines.map(({ cartId }) => String(cartId)), userAddressId: buyer.addressId })
  expect(created).toHaveLength(2)
  expect(await shop(buyer, 'cart/cart/getCount')).toBe(0)
  const ids = created.map(({ orderId }) => orderId)
  expect(await openCashier(buyer, ids), 'points come first').toBeUndefined()
  expect((await payPoints(buyer, ids, 400)).code).toBe(200)
  expect((await payPoints(buyer, ids, 400)).code, 'asked again').toBe(200)
  expect(Number(await balance(buyer))).toBe(POINTS - 404)
  await payMoney(buyer, ids)
  for (const id of ids)
    expect(await read(buyer, id)).toMatchObject({ orderStatus: SHOP_ORDER_STATUS.paid, payStatus: SHOP_PAY_STATUS.yes })
})

it('keeps both cart items if they would exceed the limit together', async () => {
  const buyer = await newBuyer()
  const { productId } = await find(buyer, '复古T恤')
  const { skus: [one, other] } = await shop(buyer, `product/product/detail?productId=${productId}`)
  for (const { skuId } of [one, other])
    await shop(buyer, 'cart/cart/addToCart', { productId, skuId, quantity: 600 })
  const lines = async () => Object.values((await shop(buyer, 'cart/cart/list', { page: 1, size: 50 })).data as Record<string, CartItem[]>).flat()
  const before = await lines()
  expect(before).toHaveLength(2)
  expect(await codeOf(buyer, 'cart/cart/updateItem', { cartId: before[0].cartId, productId, skuId: before[1].skuId, quantity: 600 })).not.toBe(0)
  expect(await lines()).toEqual(before)
})

it('refunds the points of an unpaid order after a day, including the fee, and late money at once', async () => {
  const buyer = await newBuyer()
  const orderId = await order(buyer, FOR_BOTH)
  await payPoints(buyer, [orderId], 200)
  const pay = (await openCashier(buyer, [orderId]))!
  expect(Number(await balance(buyer))).toBe(POINTS - 202)
  await later(31 * MINUTE)
  expect((await read(buyer, orderId)).orderStatus).toBe(SHOP_ORDER_STATUS.cancelled)
  await pay('pay')
  expect((await read(buyer, orderId)).orderStatus).toBe(SHOP_ORDER_STATUS.cancelled)
  expect(Number(await balance(buyer))).toBe(POINTS - 202)
  await later(DAY)
  expect(Number(await balance(buyer))).toBe(POINTS)
})

it('refunds the part for an order that was cancelled before the payment arrived, under its own name', async () => {
  const buyer = await newBuyer()
  const ids = [await order(buyer, PLAIN), await order(buyer, FOR_BOTH, 3), await order(buyer, FOR_BOTH)]
  await payPoints(buyer, ids.slice(1), 800)
  const pay = (await openCashier(buyer, ids))!
  await shop(buyer, 'order/cancel', { orderId: ids[2] })
  await pay('pay')
  expect(moneyLogOf(buyer.id).map(({ type, sum, title }) => [type, sum, title])).toEqual([[1, '139.90', '高温白瓷马克杯 380ml 等3件商品'], [2, '30.00', '晨光手冲咖啡豆 227克']])
  // The fee for paying with points is refunded in proportion, too.
  await later(DAY + MINUTE)
  expect(Number(await balance(buyer))).toBe(POINTS - 606)
})

it('pays a refund once: when the seller agrees or doesn\'t answer for a day', async () => {
  const buyer = await newBuyer()
  const orderId = await order(buyer, FOR_POINTS)
  await payPoints(buyer, [orderId], 200)
  await payMoney(buyer, [orderId])
  const file = () => codeOf(buyer, 'order/return', { orderId, refundType: 2, refundReason: '不想要了', refundAmount: '0', refundImg: '' })
  const state = async () => (await shop(buyer, 'order/getAfterDetails', { orderId })).status

  expect(await file()).toBe(0)
  expect(await file(), 'twice').not.toBe(0)
  await shop(buyer, 'order/cancelApply', { orderId })
  expect(await state()).toBe(AFTER_SALE_STATUS.revoked)
  expect(await file()).toBe(0)
  await server.phone().post('/dev/shop/refund', { orderId, reason: '商品已发出' })
  expect(await shop(buyer, 'order/getAfterDetails', { orderId })).toMatchObject({ status: AFTER_SALE_STATUS.refused, refuseReason: '商品已发出' })
  expect(await read(buyer, orderId)).toMatchObject({ payStatus: SHOP_PAY_STATUS.yes, hasAfterSale: true })

  expect(await file()).toBe(0)
  await later(DAY + MINUTE)
  expect(await state()).toBe(AFTER_SALE_STATUS.refunded)
  expect(await codeOf(buyer, 'order/cancelApply', { orderId })).not.toBe(0)
  expect(await file()).not.toBe(0)
  expect(Number(await balance(buyer))).toBe(POINTS)
})

it('refunds points and money to where they came from, also after the buyer has cancelled the account', async () => {
  const buyer = await newBuyer()
  const payer = linkedPartnerOf('kvt', buyer.id)!.id
  const [returned, cancelled] = [await order(buyer, FOR_BOTH), await order(buyer, FOR_BOTH)]
  await payPoints(buyer, [returned, cancelled], 400)
  await payMoney(buyer, [returned])
  await shop(buyer, 'order/cancel', { orderId: cancelled })
  await shop(buyer, 'order/return', { orderId: returned, refundType: 2, refundReason: '不想要了', refundAmount: '0', refundImg: '' })
  expect((await buyer.phone.post('/user/unregister', {})).code).toBe(200)

  await later(DAY + MINUTE)
  expect(partners.get(payer)!.convertNum).toBe(POINTS)
  const [paid, back] = [1, 2].map(wanted => moneyLogOf(buyer.id).filter(({ type }) => type === wanted).map(({ sum }) => sum))
  expect(paid).toHaveLength(1)
  expect(back).toEqual(paid)
})

it('refunds unshipped orders of a seller who cancels the account, hides the shop, and deletes the documents', async () => {
  const [seller, buyer] = [await newBuyer('卖家'), await newBuyer()]
  const papers = new FormData()
  for (const name of ['front', 'back'])
    papers.append(name, new Blob([name], { type: 'image/png' }), 'a.png')
  const [photoFrontUrl, photoBackUrl] = (await seller.phone.post('/shop/base/pic/uploadImg', papers)).data.map(({ picUrl }: { picUrl: string }) => picUrl)
  await shop(seller, 'merchant/merchant/apply', { shopTitle: '临时小店', shopContactMobile: '13800000000', shopDescription: '手作', province: '浙江省', detailAddress: '1号', photoFrontUrl, photoBackUrl })
  await server.phone().post('/dev/shop/application', { id: (await shop(seller, 'merchant/merchant/myApply')).applyId })
  const { shopId } = await shop(seller, 'merchant/merchant/myApply')
  await server.phone().post('/dev/shop/stock', { shopId, count: 10 })

  const goods = async () => (await shop(buyer, `product/product/list?page=1&size=20&shopId=${shopId}`)).records as Product[]
  const { productId } = (await goods()).find(({ productPrice }) => Number(productPrice) > 0)!
  await server.phone().post('/dev/shop/price', { productId, price: '20', scorePrice: '0' })
  const buy = async () => (await shop<CreatedOrder>(buyer, 'order/create', { productId, skuId: productId * 100 + 1, purchaseQuantity: 1, userAddressId: buyer.addressId })).orderId
  const [sent, unsent, unpaid] = [await buy(), await buy(), await buy()]
  await payMoney(buyer, [sent])
  await payMoney(buyer, [unsent])
  await server.phone().post('/dev/shop/ship', { orderId: sent })
  expect((await fetch(photoFrontUrl)).status).toBe(200)

  expect((await seller.phone.post('/user/unregister')).code).toBe(200)
  expect(await read(buyer, sent)).toMatchObject({ orderStatus: SHOP_ORDER_STATUS.shipped, payStatus: SHOP_PAY_STATUS.yes, shopName: '临时小店' })
  expect(await read(buyer, unsent)).toMatchObject({ payStatus: SHOP_PAY_STATUS.refunded })
  expect(await read(buyer, unpaid)).toMatchObject({ orderStatus: SHOP_ORDER_STATUS.cancelled })
  expect(moneyLogOf(buyer.id).map(({ type }) => type)).toEqual([1, 1, 2])
  expect(await goods()).toEqual([])
  expect((await fetch(photoFrontUrl)).status).toBe(404)
})

/** A random generator that repeats the same sequence for a seed */
function createRandom(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48271) % 2147483647
    return Math.floor(state / 4096) % below
  }
}

it('loses neither points nor money, in any sequence of payments, cancellations, refunds and retries', async () => {
  const dice = createRandom(20270101)
  const buyers = [await newBuyer('安娜'), await newBuyer('博文')]
  const orders: { buyer: Buyer, id: number }[] = []
  const cashiers: ((way: string) => Promise<unknown>)[] = []
  const pick = <T>(list: readonly T[]): T => list[dice(list.length)]
  let last = 0
  /** Sometimes repeats a request with the same request id, as if the response was lost. */
  const twice = async (ask: (query: string) => Promise<unknown>) => {
    const query = `?requestId=random-${++last}`
    await ask(query)
    if (dice(3) === 0)
      await ask(query)
  }

  const steps: (() => Promise<unknown>)[] = [
    async () => {
      const buyer = pick(buyers)
      orders.push({ buyer, id: await order(buyer, pick([PLAIN, FOR_BOTH, FOR_POINTS]), 1 + dice(3)) })
    },
    async () => {
      const { buyer, id } = pick(orders)
      const { scorePrice } = await read(buyer, id)
      if (scorePrice === '0')
        return
      const { data: { gfPriceEnd } } = await buyer.phone.get(`/kvt/getGfServiceRate?gfPrice=${scorePrice}`)
      await twice(query => buyer.phone.post(`/kvt/payGoodsOrder${query}`, { orderIds: [id], gfPricePay: gfPriceEnd, payPassword: get_encryption('123456', getOrCreateAesKey()) }))
    },
    async () => {
      const { buyer, id } = pick(orders)
      const others = orders.filter(one => one.buyer === buyer && dice(4) === 0).map(one => one.id)
      const cashier = await openCashier(buyer, [...new Set([id, ...others])]) ?? await openCashier(buyer, [id])
      if (cashier)
        cashiers.push(cashier)
    },
    async () => cashiers.length && pick(cashiers)(pick(['pay', 'pay', 'pay', 'cancel', 'fail', 'late'])),
    async () => {
      const { buyer, id } = pick(orders)
      await twice(query => buyer.phone.post(`/shop/api/order/cancel${query}`, { orderId: id }))
    },
    async () => {
      const { buyer, id } = pick(orders)
      await twice(query => buyer.phone.post(`/shop/api/order/return${query}`, { orderId: id, refundType: 2, refundReason: '不想要了' }))
    },
    async () => server.phone().post('/dev/shop/refund', { orderId: pick(orders).id, ...dice(3) === 0 && { reason: '已发货' } }),
    async () => server.phone().post('/dev/shop/ship', { orderId: pick(orders).id }),
    async () => {
      if (dice(3) === 0)
        await later((5 + dice(20)) * MINUTE)
      await Promise.all(buyers.map(({ phone }) => phone.enterShop()))
    },
  ]
  /** Buys and pays at once, so that every run has completed orders. */
  async function buy() {
    const buyer = pick(buyers)
    const id = await order(buyer, FOR_BOTH)
    orders.push({ buyer, id })
    await payPoints(buyer, [id], 200)
    await payMoney(buyer, [id])
  }
  await steps[0]()
  for (let step = 0; step < 140; step++)
    await pick([buy, steps[0], ...steps, steps[1], steps[2], steps[3], steps[3]])()
  await later(31 * MINUTE)
  await later(2 * DAY)

  for (const buyer of buyers) {
    const own = await Promise.all(orders.filter(one => one.buyer === buyer).map(({ id }) => read(buyer, id)))
    const bought = own.filter(({ payStatus }) => payStatus === SHOP_PAY_STATUS.yes)
    expect(own.every(({ orderStatus }) => orderStatus !== SHOP_ORDER_STATUS.unpaid)).toBe(true)
    expect(bought.length).toBeGreaterThan(0)
    const money = moneyLogOf(buyer.id).reduce((sum, { type, sum: one }) => type === 1 ? sum.plus(one) : type === 2 ? sum.minus(one) : sum, new Big(0))
    expect(money.toFixed(2)).toBe(bought.reduce((sum, { totalAmount, shippingFee }) => sum.plus(totalAmount).plus(shippingFee), new Big(0)).toFixed(2))
    const points = bought.reduce((sum, { scorePrice }) => sum.plus(scorePrice), new Big(0))
    expect(new Big(POINTS).minus(await balance(buyer)).toFixed(2)).toBe(points.times(1.01).toFixed(2))
  }
}, 120_000)
