/*
 * Runs the shop requests against a local server that can carry out an action and then lose its
 * response, and checks what a repeated call does afterwards. A single long test shares one server,
 * one buyer and one cart, and its steps depend on their order: the addresses, the cart line and
 * the order made at the start are what the later steps change. Actions that can be undone come
 * first, then an order that outlives its payment deadline, and finally an order from the cart.
 */
import type { TestServer } from '../../../server/testing'
import type { Sku } from '@/wire/shop'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { Device, startLocalServerForApps } from '@/messaging/testing'
import { PAYMENT_DEADLINE_MS } from '@/wire/bank'
import { SHOP_ORDER_STATUS } from '@/wire/shop'

let server: TestServer
beforeAll(async () => server = await startLocalServerForApps())
afterAll(() => server.close())

it('repeats an action that was undone after its response got lost', async () => {
  const { data: { user, token } } = await server.phone().post('/dev/user', { telephone: '13700007101', name: '安娜' })
  const phone = server.phone(token)
  const device = await new Device(user, token).start()
  const [address, cart, order, product] = [await import('./address'), await import('./cart'), await import('./order'), await import('./product')]

  const place = { consignee: '安娜', mobile: '13800000000', province: '浙江省', city: '杭州市', district: '西湖区', address: '文三路1号', isDefault: 0 } as const
  await address.addressCreate(place)
  await address.addressCreate({ ...place, address: '文三路2号' })
  // Relies on the list returning the addresses in the order of their creation: `work` has to be
  // 文三路2号, because the order's address is compared with that text below.
  const [home, work] = (await address.addressList({ page: 1, size: 10 })).data.records.map(({ addressId }) => addressId)
  const { content: [{ productId, shopId }] = [] } = await product.productList({ pageNum: 1, pageSize: 1 }, { keyword: '高温白瓷马克杯' })
  // For product 12, the variant would be 1201. The cart, its update and the order have to use the
  // same id.
  const choice = { productId, skuId: productId * 100 + 1, valueId: '', quantity: 1 }
  await cart.addToCart({ ...choice, specsValue: '', skuIndex: 0, skuObj: { skuId: choice.skuId } as Sku })
  // The cart comes as pairs of a shop and its items, so this reads the first item of the first
  // shop. It throws if the cart is empty, so it can't be called after the cart has been ordered.
  const line = async () => (await cart.cartList(1, 10)).data.data[0][1][0]
  const { cartId } = await line()
  const buy = () => order.orderCreate({ shopId, productId, skuId: choice.skuId, purchaseQuantity: 1, skuInfo: '', sourceType: 'merchant', logisticsId: 11111, orderSource: 'web', userAddressId: home, totalAmount: '19.9', scorePrice: '0', shippingFee: '0' })
  const { data: { orderId } } = await buy()

  const steps: [path: string, does: () => Promise<unknown>, undoes: () => Promise<unknown>, reads: () => Promise<unknown>, wanted: unknown][] = [
    ['shop/fans/follow', () => product.fansFollow(shopId), () => product.fansUnFollow(shopId), async () => (await product.shopIndexInfo(shopId)).data.follow, true],
    ['user/collectProduct/save', () => product.collectProductSave(productId), () => product.collectProductCancel(productId), async () => (await product.productIsCollect(productId)).data, true],
    ['cart/cart/updateItem', () => cart.cartUpdateItem({ ...choice, cartId, quantity: 2 }), () => cart.cartUpdateItem({ ...choice, cartId, quantity: 1 }), async () => (await line()).quantity, 2],
    ['order/updateAddress', () => order.orderUpdateAddress(orderId, work), () => order.orderUpdateAddress(orderId, home), async () => (await order.orderDetail(orderId)).data.address, '文三路2号'],
    ['user/address/changeDefault', () => address.changeDefault(work), () => address.changeDefault(home), async () => (await address.addressDetail(work)).data.isDefault, 1],
  ]
  for (const [path, does, undoes, reads, wanted] of steps) {
    // The fault may hit only one response, because the same call has to succeed further down.
    await phone.post('/dev/fault', { path: `/shop/api/${path}`, mode: 'lose' })
    await expect(does(), path).rejects.toThrow()
    expect(await reads(), `${path}: it was done`).toEqual(wanted)
    // Without undoing the action, the last check would pass even if the repeated call did nothing.
    // This way, a repeat that is mistaken for the first attempt leaves the undone state and fails
    // the test.
    await undoes()
    expect(await reads(), `${path}: undone`).not.toEqual(wanted)
    await does()
    expect(await reads(), path).toEqual(wanted)
  }

  await phone.post('/dev/fault', { path: '/shop/api/order/create', mode: 'lose' })
  await expect(buy()).rejects.toThrow()
  await phone.post('/dev/clock', { ms: PAYMENT_DEADLINE_MS + 60_000 })
  // The count itself doesn't matter. The response carries the server's date, which moves
  // `serverNow()` forward, so that `createShopOrder` sees that the lost attempt is older than the
  // payment deadline and forgets it.
  await cart.cartGetCount()
  const { data: { orderId: next } } = await buy()
  expect((await order.orderDetail(next)).data.orderStatus, 'nobody is sold an order that has run out').toBe(SHOP_ORDER_STATUS.unpaid)

  await phone.post('/dev/plain', { on: true })
  await phone.post('/dev/clock', { ms: 10_000 })
  const ids = [String(cartId)]
  // The shop rejects an order whose displayed price is out of date, so the amounts are taken from
  // the preview instead of being written here.
  const { data: [{ totalAmount, scorePrice, shippingFee }] } = await order.orderCartOrder(ids, String(home))
  // The order bought above is for the same product, so the product id alone can't identify the
  // order of the lost attempt; `findExisting` also compares the creation time. If both orders were
  // taken for the result, `made` would have two entries.
  const settle = () => order.orderorderBatch({ ids, totalAmount, scorePrice, shippingFee, userAddressId: home, orderSource: 'web' }, [productId])
  await phone.post('/dev/fault', { path: '/shop/api/order/orderBatch', mode: 'lose' })
  await expect(settle()).rejects.toThrow()
  const { data: made } = await settle()
  await phone.post('/dev/plain', { on: false })
  expect(made, 'the cart is empty by now, for it was ordered').toHaveLength(1)
  await device.stopMessaging()
}, 60_000)
