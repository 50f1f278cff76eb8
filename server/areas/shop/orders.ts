import type { Call, Routes } from '../../kernel'
import type { Wanted } from '../../shop/buying'
import type { Order } from '../../world/shop/orders'
import type { AfterSale, CreatedOrder, ShopOrder, ShopOrderPreview, ShopPage } from '@/wire/shop'
import { times } from '@/common/sums'
import { chinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { AFTER_SALE, ORDER, PAID } from '@/wire/shop'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { goodsOfOrder, orderOf, pageOf, pictured } from '../../shop/answers'
import { chosenGoods, mustBeSeen, placeOrder, priceOf, quantityOf, wantedGoods } from '../../shop/buying'
import { awaitAnswer, cancelOrder, cashOf, changeOrder, openCaseOf } from '../../shop/orders'
import { ownAddressOf, ownLine, ownOrder } from '../../shop/own'
import { ownPictures, publish } from '../../shop/pictures'
import { cartLines } from '../../world/shop/buyers'
import { shops, specText } from '../../world/shop/goods'
import { afterSales, afterSalesOf, orders, ordersOf, reviews } from '../../world/shop/orders'

const created = ({ id, sn, createtime }: Readonly<Order>): CreatedOrder => ({ orderId: id, orderSn: sn, createTime: chinaTime(createtime) })

/** The orders of each tab: all, unpaid, to be sent, on their way, received */
const TABS: Record<number, (order: Readonly<Order>) => boolean> = {
  1: () => true,
  2: ({ status }) => status === ORDER.unpaid,
  3: ({ status }) => status === ORDER.paid,
  4: ({ status }) => status === ORDER.shipped,
  5: ({ status }) => status === ORDER.received,
}

function listed(call: Call): ShopPage<ShopOrder> {
  const { actor, fields } = call
  const inTab = TABS[fields.number('type', 1)] ?? TABS[1]
  const keyword = fields.text('keyword', '').trim().toLowerCase()
  const all = ordersOf(actor.id)
    .filter(order => !order.removed && inTab(order) && `${order.goodsName} ${order.shopName} ${order.sn}`.toLowerCase().includes(keyword))
    .sort((one, other) => other.id - one.id)
  return pageOf(all, call, order => orderOf(call, order))
}

/** The lines of the cart that are to be ordered, each by itself */
function wantedLines(call: Call): (Wanted & { id: number })[] {
  const ids = call.fields.ids('ids')
  if (!ids.length)
    throw new Refusal('请选择商品')
  return ids.map((id) => {
    const { goodsId, skuId, quantity } = ownLine(call, id)
    return { id, quantity, ...wantedGoods(goodsId, skuId) }
  })
}

function previewOf(call: Call, wanted: Wanted): ShopOrderPreview {
  const { one, sku, quantity } = wanted
  const shop = shops.get(one.shopId)!
  return {
    shopId: shop.id,
    shopName: shop.title,
    shopImages: pictured(call, shop.logo),
    productId: one.id,
    productName: one.name,
    skuImages: pictured(call, sku.picUrl),
    skuInfo: specText(one, sku),
    skuAmount: sku.price,
    skuScore: sku.scorePrice,
    purchaseQuantity: quantity,
    ...priceOf([wanted]),
  }
}

function orderCart(call: Call): CreatedOrder[] {
  const lines = wantedLines(call)
  const address = ownAddressOf(call, call.fields.number('userAddressId'))
  mustBeSeen(call.fields, priceOf(lines))
  return lines.map((line) => {
    cartLines.remove(line.id)
    const order = placeOrder(call.actor.id, line, address)
    call.created = order.id
    return created(order)
  })
}

function orderOne(call: Call): CreatedOrder {
  const { fields } = call
  const wanted = { ...chosenGoods(fields), quantity: quantityOf(fields.number('purchaseQuantity')) }
  const address = ownAddressOf(call, fields.number('userAddressId', 0))
  mustBeSeen(fields, priceOf([wanted]))
  const order = placeOrder(call.actor.id, wanted, address)
  call.created = order.id
  return created(order)
}

/** Counted from the receipt of the goods */
const REFUND_WITHIN_MS = 7 * DAY_MS
const LONGEST_REASON = 200
const MOST_PICTURES = 9

function file(call: Call): void {
  const { fields, actor } = call
  const order = ownOrder(call)
  if (order.payStatus === PAID.refunded)
    throw new Refusal('该订单已退款')
  if (order.payStatus !== PAID.yes)
    throw new Refusal(order.payStatus === PAID.afterSale ? '售后正在处理中' : '订单尚未支付')
  if (order.receivedAt !== undefined && now() > order.receivedAt + REFUND_WITHIN_MS)
    throw new Refusal('收货已超过7天，不能申请退款')
  const reason = fields.text('refundReason', '').trim()
  if (!reason || reason.length > LONGEST_REASON)
    throw new Refusal('请填写原因')
  const { id } = afterSales.add({
    uid: actor.id,
    orderId: order.id,
    type: fields.number('refundType', 2) === 1 ? 1 : 2,
    reason,
    pictures: ownPictures(actor.id, fields.text('refundImg', '').split(',')).slice(0, MOST_PICTURES),
    status: AFTER_SALE.filed,
    refuseReason: '',
    createtime: now(),
  })
  changeOrder(order.id, { payStatus: PAID.afterSale })
  awaitAnswer(id)
}

function caseOf(call: Call): AfterSale | undefined {
  const order = ownOrder(call)
  const latest = afterSalesOf(order.id).at(-1)
  return latest && {
    orderId: order.id,
    status: latest.status,
    auditTime: chinaTime(latest.createtime),
    description: latest.reason,
    refuseReason: latest.refuseReason,
    ...goodsOfOrder(call, order),
    scorePrice: times(order.points, order.quantity),
    refundAmount: cashOf(order),
  }
}

const LONGEST_REVIEW = 500

/** A picture of the shop's becomes everybody's with its review; a film is known by the address the main server gave it. */
function mediaOf({ fields, actor }: Call): string[] {
  const given = fields.list('contentImg', []).slice(0, MOST_PICTURES)
  return given.flatMap((address) => {
    const [own] = ownPictures(actor.id, [address])
    const film = /\/file\/liveGoods\/[\w.-]{1,80}$/.exec(String(address))?.[0]
    return own ? publish(own) : film ?? []
  })
}

function review(call: Call): void {
  const { fields, actor } = call
  const order = ownOrder(call)
  if (order.status !== ORDER.received)
    throw new Refusal('确认收货后才能评价')
  if (order.reviewed)
    throw new Refusal('该订单已评价')
  const [rank, content] = [fields.number('commentRank'), fields.text('content', '').trim()]
  if (!Number.isInteger(rank) || rank < 1 || rank > 5)
    throw new Refusal('请选择评分')
  if (!content || content.length > LONGEST_REVIEW)
    throw new Refusal('请输入评价内容')
  reviews.add({ uid: actor.id, orderId: order.id, goodsId: order.goodsId, rank, content, media: mediaOf(call), createtime: now() })
  changeOrder(order.id, { reviewed: true })
}

/** An order that was cancelled or ran out isn't sold a second time. */
const aliveOrders = { get: (id: number) => orders.get(id)?.status !== ORDER.cancelled }

const REMOVABLE: readonly number[] = [ORDER.cancelled, ORDER.received]

export function shopOrders(route: Routes) {
  route.post('/api/order/list', listed)
  route.post('/api/order/detail', (call): ShopOrder => orderOf(call, ownOrder(call)))
  route.once.post('/api/order/create', orderOne, aliveOrders)
  route.post('/api/order/cartOrder', (call): ShopOrderPreview[] => wantedLines(call).map(wanted => previewOf(call, wanted)))
  route.once.post('/api/order/orderBatch', orderCart, aliveOrders)

  route.post('/api/order/cancel', (call): void => cancelOrder(ownOrder(call)))
  route.post('/api/order/delete', (call) => {
    const { id, status, payStatus } = ownOrder(call)
    if (!REMOVABLE.includes(status) && payStatus !== PAID.refunded)
      throw new Refusal('订单进行中，不能删除')
    changeOrder(id, { removed: true })
  })
  route.post('/api/order/updateAddress', (call) => {
    const { id, status } = ownOrder(call)
    if (status !== ORDER.unpaid && status !== ORDER.paid)
      throw new Refusal('订单已发货，不能修改地址')
    const { consignee, mobile, province, city, district, address, id: addressId } = ownAddressOf(call, call.fields.number('addressId'))
    changeOrder(id, { addressId, consignee, mobile, province, city, district, address })
  })
  route.post('/api/order/received', (call) => {
    const { id, status } = ownOrder(call)
    if (status === ORDER.received)
      return
    if (status !== ORDER.shipped)
      throw new Refusal('订单尚未发货')
    changeOrder(id, { status: ORDER.received, receivedAt: now() })
  })
  /** Only the bank marks an order as paid: this answers how it stands, whatever the app reports. */
  route.post('/api/order/payNotify', (call) => {
    const { payStatus } = ownOrder(call)
    if (payStatus < PAID.yes)
      throw new Refusal('订单尚未支付')
  })
  route.post('/api/order/urge', (call) => {
    const { id, status } = ownOrder(call)
    if (status === ORDER.paid)
      changeOrder(id, { urgedAt: now() })
  })

  route.post('/api/order/return', file)
  route.post('/api/order/getAfterDetails', caseOf)
  route.post('/api/order/cancelApply', (call) => {
    const { id } = ownOrder(call)
    const open = openCaseOf(id)
    if (!open && afterSalesOf(id).at(-1)?.status === AFTER_SALE.revoked)
      return
    if (!open)
      throw new Refusal('售后已处理完成，不能撤销')
    afterSales.change(open.id, { status: AFTER_SALE.revoked })
    changeOrder(id, { payStatus: PAID.yes })
  })
  route.post('/api/user/comment/evaluate', review)
}
