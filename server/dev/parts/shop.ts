import type { FastifyReply } from 'fastify'
import type { Routes } from '../../kernel'
import { sendStored } from '../../files/send'
import { findFile } from '../../files/store'
import { decideApplication, decideRefund, setOnSale, setPrice, ship, stock } from '../../shop/desk'
import { cashOf, openCaseOf, pointsOf } from '../../shop/orders'
import { PRIVATE } from '../../shop/pictures'
import { nameOf, users } from '../../world/people'
import { relations } from '../../world/relations'
import { shops } from '../../world/shop/goods'
import { orders } from '../../world/shop/orders'
import { applications } from '../../world/shop/sellers'

const SHOWN = 12

/** The other side of the counter */
export function shopDesk({ open }: Routes) {
  open.get('/dev/shop', (): object => ({
    orders: orders.all().slice(-SHOWN).reverse().map(order => ({
      id: order.id,
      sn: order.sn,
      buyer: nameOf(order.uid),
      shop: order.shopName,
      goods: order.goodsName,
      status: order.status,
      payStatus: order.payStatus,
      cash: cashOf(order),
      points: pointsOf(order),
      urged: !!order.urgedAt,
      refund: openCaseOf(order.id),
    })),
    applications: applications.all().slice(-SHOWN).reverse().map(one => ({ ...one, name: nameOf(one.uid) })),
    shops: shops.all().map(({ id, title, uid }) => ({ id, title, seller: nameOf(uid) })),
  }))
  open.get('/dev/shop/picture/:name', ({ fields, reply }): FastifyReply => {
    const file = findFile(PRIVATE, fields.text('name'))
    return file ? sendStored(reply, file) : reply.code(404).send()
  })
  open.post('/dev/shop/ship', ({ fields }) => ship(fields.number('orderId'), fields.text('carrier', '云鹿快递'), fields.text('trackingNo', `YL${Date.now()}`)))
  open.post('/dev/shop/refund', ({ fields }) => decideRefund(fields.number('orderId'), fields.has('reason') ? fields.text('reason') : undefined))
  open.post('/dev/shop/application', ({ fields }) => decideApplication(fields.number('id'), fields.has('reason') ? fields.text('reason') : undefined))
  open.post('/dev/shop/price', ({ fields }) => setPrice(fields.number('productId'), fields.text('price', '0'), fields.text('scorePrice', '0')))
  open.post('/dev/shop/sale', ({ fields }) => setOnSale(fields.number('productId'), fields.text('on') === 'true'))
  open.post('/dev/shop/stock', ({ fields }) => stock(fields.number('shopId'), fields.number('count', 10)))
  /** Followers of somebody, from among the people who are here from the start */
  open.post('/dev/shop/fans', ({ fields }) => {
    const followUid = fields.number('userId')
    const count = fields.number('count')
    const own = relations.all().filter(one => one.followUid === followUid)
    const strangers = users.all().filter(({ id }) => id !== followUid && !own.some(({ uid }) => uid === id))
    for (let at = own.length; at < count; at++)
      relations.add({ uid: strangers[at - own.length]?.id ?? 1_000_000 + at, followUid })
  })
}
