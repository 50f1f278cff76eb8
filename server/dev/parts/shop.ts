/*
 * Registers the shop routes of the developer panel. One GET route joins stored orders,
 * applications and shops with people's names into a single object, and another sends private
 * pictures. The POST routes read typed parameters through `fields`, which throws when a required
 * one is missing, and pass them to the seller actions; the follower route instead writes its
 * records itself.
 */
import type { FastifyReply } from 'fastify'
import type { Routes } from '../../kernel'
import { sendStoredFile } from '../../files/sendStored'
import { findFile } from '../../files/store'
import { cashPriceOfOrder, findOpenRefundRequest, pointsPriceOfOrder } from '../../shop/orders'
import { PRIVATE_FOLDER } from '../../shop/pictures'
import { addSampleGoods, createShopOrRefuseApplication, decideRefundOfOrder, recordShipment, setOnSale, setPriceOfAllVariants } from '../../shop/sellerActions'
import { nameOf, users } from '../../world/people'
import { shops } from '../../world/shop/goods'
import { orders } from '../../world/shop/orders'
import { sellerApplications } from '../../world/shop/sellers'
import { userFollows } from '../../world/userFollows'

/**
 * Limits the applications as well as the orders. With 20 entries, the panel gets those at index 19
 * down to 8.
 */
const MAX_ORDERS = 12

/**
 * Lets the panel do what sellers and the shop platform do: ship orders, decide about refunds and applications, change
 * prices.
 */
export function shopDeskPanelRoutes({ open }: Routes) {
  open.get('/dev/shop', (): object => ({
    orders: orders.all().slice(-MAX_ORDERS).reverse().map(order => ({
      id: order.id,
      sn: order.sn,
      buyer: nameOf(order.uid),
      shop: order.shopName,
      goods: order.goodsName,
      status: order.status,
      payStatus: order.payStatus,
      cash: cashPriceOfOrder(order),
      points: pointsPriceOfOrder(order),
      urged: !!order.urgedAt,
      refund: findOpenRefundRequest(order.id),
    })),
    applications: sellerApplications.all().slice(-MAX_ORDERS).reverse().map(one => ({ ...one, name: nameOf(one.uid) })),
    shops: shops.all().map(({ id, title, uid }) => ({ id, title, seller: nameOf(uid) })),
  }))
  // The path must stay under `/dev`, because `protectPanel` recognises panel requests by that
  // prefix of the matched route.
  open.get('/dev/shop/picture/:name', ({ fields, reply }): FastifyReply => {
    const file = findFile(PRIVATE_FOLDER, fields.text('name'))
    return file ? sendStoredFile(reply, file) : reply.code(404).send()
  })
  open.post('/dev/shop/ship', ({ fields }) => recordShipment(fields.number('orderId'), fields.text('carrier', '云鹿快递'), fields.text('trackingNo', `YL${Date.now()}`)))
  // Without a `reason`, passes undefined, since `fields.text` would throw for a missing parameter
  // that has no default.
  open.post('/dev/shop/refund', ({ fields }) => decideRefundOfOrder(fields.number('orderId'), fields.has('reason') ? fields.text('reason') : undefined))
  open.post('/dev/shop/application', ({ fields }) => createShopOrRefuseApplication(fields.number('id'), fields.has('reason') ? fields.text('reason') : undefined))
  // Prices stay texts here. An omitted one is passed as '0', so callers must send both to keep
  // either.
  open.post('/dev/shop/price', ({ fields }) => setPriceOfAllVariants(fields.number('productId'), fields.text('price', '0'), fields.text('scorePrice', '0')))
  open.post('/dev/shop/sale', ({ fields }) => setOnSale(fields.number('productId'), fields.text('on') === 'true'))
  open.post('/dev/shop/stock', ({ fields }) => addSampleGoods(fields.number('shopId'), fields.number('count', 10)))
  /** Adds followers until the user has `count`. */
  open.post('/dev/shop/fans', ({ fields }) => {
    const followUid = fields.number('userId')
    const count = fields.number('count')
    const followers = userFollows.all().filter(one => one.followUid === followUid)
    const strangers = users.all().filter(({ id }) => id !== followUid && !followers.some(({ uid }) => uid === id))
    // With 3 followers and a `count` of 5, `at` runs over 3 and 4 and takes strangers 0 and 1.
    // When the strangers run out, the id is made up from `at`, such as 1000004. A `count` that is
    // already reached adds nothing.
    for (let at = followers.length; at < count; at++)
      userFollows.add({ uid: strangers[at - followers.length]?.id ?? 1_000_000 + at, followUid })
  })
}
