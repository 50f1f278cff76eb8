/*
 * Handles the buyer's side of shop orders, from the preview and creation through receipt to
 * after-sale requests and reviews. An order has two independent states: `status` follows the
 * delivery and `payStatus` the money, and handlers check one or both before they call
 * `updateShopOrder`. Handlers for an existing order fetch it with `getOwnOrder`, not directly from
 * `orders`. Checks come before the first change, so a refused request leaves the records as they
 * were.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Purchase } from '../../shop/buying'
import type { ShopOrderRecord } from '../../world/shop/orders'
import type { AfterSale, CreatedOrder, ShopOrder, ShopOrderPreview, ShopPage } from '@/wire/shop'
import { multiplyAmount } from '@/common/amounts'
import { formatChinaTime } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { AFTER_SALE_STATUS, REFUND_LIMITS, REFUND_TYPE, REVIEW_LIMITS, SHOP_ORDER_STATUS, SHOP_PAY_STATUS } from '@/wire/shop'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { createUnpaidOrder, ensurePriceSeen, ensureValidQuantity, getRequestedVariant, getVariantOnSale, sumCashPointsAndShipping } from '../../shop/buying'
import { goodsFieldsOfOrder, toPictureUrl, toRequestedShopPage, toShopOrder } from '../../shop/format'
import { cancelUnpaidShopOrder, cashPriceOfOrder, findOpenRefundRequest, scheduleAutomaticRefund, updateShopOrder } from '../../shop/orders'
import { getOwnAddress, getOwnCartItem, getOwnOrder } from '../../shop/ownRecords'
import { extractUploadNamesOfUser, publishReviewPicture } from '../../shop/pictures'
import { cartLines } from '../../world/shop/buyers'
import { formatVariant, shops } from '../../world/shop/goods'
import { afterSales, afterSalesOf, goodsReviews, orders, ordersOf } from '../../world/shop/orders'

const toCreatedOrder = ({ id, sn, createtime }: Readonly<ShopOrderRecord>): CreatedOrder => ({ orderId: id, orderSn: sn, createTime: formatChinaTime(createtime) })

/** Which orders each tab displays: all, unpaid, to be shipped, shipped, received */
const TABS: Record<number, (order: Readonly<ShopOrderRecord>) => boolean> = {
  // Also serves as the fallback in `listOrders` for tab numbers that aren't in this table.
  1: () => true,
  2: ({ status }) => status === SHOP_ORDER_STATUS.unpaid,
  // The tabs look at `status` alone. Filing an after-sale request here changes only `payStatus`,
  // so the order stays in its tab meanwhile.
  3: ({ status }) => status === SHOP_ORDER_STATUS.paid,
  4: ({ status }) => status === SHOP_ORDER_STATUS.shipped,
  5: ({ status }) => status === SHOP_ORDER_STATUS.received,
}

function listOrders(request: SignedInRequest): ShopPage<ShopOrder> {
  const { actor, fields } = request
  const inTab = TABS[fields.number('type', 1)] ?? TABS[1]
  const keyword = fields.text('keyword', '').trim().toLowerCase()
  // Skips orders that the buyer has deleted. Without a keyword every order matches, because each
  // string includes the empty one. The highest id comes first.
  const all = ordersOf(actor.id)
    .filter(order => !order.removed && inTab(order) && `${order.goodsName} ${order.shopName} ${order.sn}`.toLowerCase().includes(keyword))
    .sort((item, other) => other.id - item.id)
  return toRequestedShopPage(all, request, order => toShopOrder(request, order))
}

/** Returns the selected cart items, each of which becomes an order of its own; throws if none is selected. */
function getSelectedItems(request: SignedInRequest): (Purchase & { id: number })[] {
  const ids = request.fields.ids('ids')
  if (!ids.length)
    throw new Refusal('请选择商品')
  return ids.map((id) => {
    // Takes only ids and the quantity from the cart. The variant is looked up anew, so a price
    // comes from the goods as they are now, not from the time when they were put into the cart.
    const { goodsId, skuId, quantity } = getOwnCartItem(request, id)
    // `id` is the id of the cart line, not of the goods; `createOrdersFromCart` needs it to remove
    // the line.
    return { id, quantity, ...getVariantOnSale(goodsId, skuId) }
  })
}

/**
 * Builds the preview for one purchase, with totals for that purchase alone. On creation, by
 * contrast, `ensurePriceSeen` gets the sum of all selected lines.
 */
function previewOf(request: SignedInRequest, purchase: Purchase): ShopOrderPreview {
  const { item, sku, quantity } = purchase
  // Relies on every shop that goods refer to having a record, even if it has closed.
  const shop = shops.get(item.shopId)!
  return {
    shopId: shop.id,
    shopName: shop.title,
    shopImages: toPictureUrl(request, shop.logo),
    productId: item.id,
    productName: item.name,
    skuImages: toPictureUrl(request, sku.picUrl),
    skuInfo: formatVariant(item, sku),
    skuAmount: sku.price,
    skuScore: sku.scorePrice,
    purchaseQuantity: quantity,
    ...sumCashPointsAndShipping([purchase]),
  }
}

/**
 * Turns each selected cart line into an order of its own. The items, the address and the price are
 * all checked before the first line is removed, so a refusal leaves the cart untouched.
 */
function createOrdersFromCart(request: SignedInRequest): CreatedOrder[] {
  const lines = getSelectedItems(request)
  const address = getOwnAddress(request, request.fields.number('userAddressId'))
  ensurePriceSeen(request.fields, sumCashPointsAndShipping(lines))
  return lines.map((line) => {
    cartLines.remove(line.id)
    const order = createUnpaidOrder(request.actor.id, line, address)
    // Each line overwrites this, so after several lines the id of the last order remains.
    request.created = order.id
    return toCreatedOrder(order)
  })
}

function createSingleOrder(request: SignedInRequest): CreatedOrder {
  const { fields } = request
  // The item and variant come from the request's fields, and the quantity must pass its check
  // before any price is computed from it.
  const purchase = { ...getRequestedVariant(fields), quantity: ensureValidQuantity(fields.number('purchaseQuantity')) }
  const address = getOwnAddress(request, fields.number('userAddressId', 0))
  // Must come before the order is created, so that a refusal because of the price leaves no order
  // behind.
  ensurePriceSeen(fields, sumCashPointsAndShipping([purchase]))
  const order = createUnpaidOrder(request.actor.id, purchase, address)
  request.created = order.id
  return toCreatedOrder(order)
}

/** Refunds can be requested for seven days after the buyer has received the goods. */
const REFUND_WITHIN_MS = 7 * DAY_MS

/**
 * Files a request and sets the order to `afterSale`, which `cancelApply` can undo. The order must
 * be paid, and not be received too long ago.
 */
function requestAfterSale(request: SignedInRequest): void {
  const { fields, actor } = request
  const order = getOwnOrder(request)
  if (order.payStatus === SHOP_PAY_STATUS.refunded)
    throw new Refusal('该订单已退款')
  // Only `yes` passes. This also prevents a second request while one is open, because filing sets
  // `payStatus` to `afterSale`.
  if (order.payStatus !== SHOP_PAY_STATUS.yes)
    throw new Refusal(order.payStatus === SHOP_PAY_STATUS.afterSale ? '售后正在处理中' : '订单尚未支付')
  // `receivedAt` is undefined until the buyer confirms the receipt, so the time limit doesn't
  // apply to orders on their way. For goods received at noon on day 1, a request at exactly noon
  // on day 8 still passes, one a millisecond later doesn't.
  if (order.receivedAt !== undefined && now() > order.receivedAt + REFUND_WITHIN_MS)
    throw new Refusal('收货已超过7天，不能申请退款')
  const reason = fields.text('refundReason', '').trim()
  if (!reason || reason.length > REFUND_LIMITS.reason)
    throw new Refusal('请填写原因')
  // Any refund type other than `returnGoods` is stored as `moneyOnly`. Of the pictures, only those
  // that the user has uploaded are kept, and the limit applies to what remains.
  const { id } = afterSales.add({
    uid: actor.id,
    orderId: order.id,
    type: fields.number('refundType', REFUND_TYPE.moneyOnly) === REFUND_TYPE.returnGoods ? REFUND_TYPE.returnGoods : REFUND_TYPE.moneyOnly,
    reason,
    pictures: extractUploadNamesOfUser(actor.id, fields.text('refundImg', '').split(',')).slice(0, REFUND_LIMITS.pictures),
    status: AFTER_SALE_STATUS.filed,
    refuseReason: '',
    createtime: now(),
  })
  updateShopOrder(order.id, { payStatus: SHOP_PAY_STATUS.afterSale })
  // Needs the id of the stored request, so it can only follow `afterSales.add`.
  scheduleAutomaticRefund(id)
}

function latestAfterSaleOf(request: SignedInRequest): AfterSale | undefined {
  const order = getOwnOrder(request)
  // Takes the last entry as the newest request. If the order has none, the function returns
  // undefined instead of throwing.
  const latest = afterSalesOf(order.id).at(-1)
  return latest && {
    orderId: order.id,
    status: latest.status,
    auditTime: formatChinaTime(latest.createtime),
    description: latest.reason,
    refuseReason: latest.refuseReason,
    ...goodsFieldsOfOrder(request, order),
    scorePrice: multiplyAmount(order.points, order.quantity),
    refundAmount: cashPriceOfOrder(order),
  }
}

/**
 * Returns the paths of a review's pictures and videos, and makes the pictures public, which were private until now.
 * Ignores pictures that the user hasn't uploaded, and videos outside the folder `liveGoods`.
 */
function readReviewMedia({ fields, actor }: SignedInRequest): string[] {
  // Cuts the list before checking it, so entries that are ignored later use up places too.
  const addresses = fields.list('contentImg', []).slice(0, REVIEW_LIMITS.media)
  return addresses.flatMap((address) => {
    // Passes one address at a time, so the result holds either that picture's name or nothing, and
    // the order of the media is kept.
    const [ownPicture] = extractUploadNamesOfUser(actor.id, [address])
    // Keeps only the path from `/file/liveGoods/` on and drops what precedes it, such as the host.
    // The name can't contain a slash, so subfolders don't match. Entries may be something other
    // than text, hence `String`.
    const video = /\/file\/liveGoods\/[\w.-]{1,80}$/.exec(String(address))?.[0]
    // An empty array makes `flatMap` drop the entry, so an address that is neither a picture nor a
    // video leaves no gap.
    return ownPicture ? publishReviewPicture(ownPicture) : video ?? []
  })
}

/**
 * Stores one review per order. It looks at `status`, not `payStatus`, so a refund doesn't prevent
 * a review of goods that were received.
 */
function reviewOrder(request: SignedInRequest): void {
  const { fields, actor } = request
  const order = getOwnOrder(request)
  if (order.status !== SHOP_ORDER_STATUS.received)
    throw new Refusal('确认收货后才能评价')
  if (order.reviewed)
    throw new Refusal('该订单已评价')
  const [rank, content] = [fields.number('commentRank'), fields.text('content', '').trim()]
  // `Number.isInteger` rejects 4.5, and also NaN, which both comparisons would let through.
  if (!Number.isInteger(rank) || rank < 1 || rank > 5)
    throw new Refusal('请选择评分')
  if (!content || content.length > REVIEW_LIMITS.text)
    throw new Refusal('请输入评价内容')
  // Reads the media only after all checks, because reading makes the pictures public. A refused
  // review thus leaves them private.
  goodsReviews.add({ uid: actor.id, orderId: order.id, goodsId: order.goodsId, rank, content, media: readReviewMedia(request), createtime: now() })
  updateShopOrder(order.id, { reviewed: true })
}

/**
 * A repeated request to create an order returns the order that exists, but creates a new one if that was cancelled or
 * has expired.
 */
const activeOrders = { get: (id: number) => orders.get(id)?.status !== SHOP_ORDER_STATUS.cancelled }

/**
 * The delivery states in which nothing more happens to an order. Orders in other states can be
 * deleted only after a refund.
 */
const REMOVABLE: readonly number[] = [SHOP_ORDER_STATUS.cancelled, SHOP_ORDER_STATUS.received]

export function buyerOrderRoutes(route: Routes) {
  route.post('/api/order/list', listOrders)
  route.post('/api/order/detail', (request): ShopOrder => toShopOrder(request, getOwnOrder(request)))
  route.once.post('/api/order/create', createSingleOrder, activeOrders)
  // Only computes the preview: the lines stay in the cart, and no order is created yet.
  route.post('/api/order/cartOrder', (request): ShopOrderPreview[] => getSelectedItems(request).map(purchase => previewOf(request, purchase)))
  route.once.post('/api/order/orderBatch', createOrdersFromCart, activeOrders)

  route.post('/api/order/cancel', (request): void => cancelUnpaidShopOrder(getOwnOrder(request)))
  route.post('/api/order/delete', (request) => {
    const { id, status, payStatus } = getOwnOrder(request)
    if (!REMOVABLE.includes(status) && payStatus !== SHOP_PAY_STATUS.refunded)
      throw new Refusal('订单进行中，不能删除')
    // Marks the order instead of deleting the record. `listOrders` skips marked orders.
    updateShopOrder(id, { removed: true })
  })
  route.post('/api/order/updateAddress', (request) => {
    const { id, status } = getOwnOrder(request)
    // The address can change until the goods are shipped, even after the payment.
    if (status !== SHOP_ORDER_STATUS.unpaid && status !== SHOP_ORDER_STATUS.paid)
      throw new Refusal('订单已发货，不能修改地址')
    const { consignee, mobile, province, city, district, address, id: addressId } = getOwnAddress(request, request.fields.number('addressId'))
    // Copies the whole address into the order in addition to its id, so the order carries the text
    // that it is shipped to.
    updateShopOrder(id, { addressId, consignee, mobile, province, city, district, address })
  })
  route.post('/api/order/received', (request) => {
    const { id, status } = getOwnOrder(request)
    // A repeated confirmation succeeds without a change. Setting `receivedAt` again would restart
    // the seven days in which a refund can be requested.
    if (status === SHOP_ORDER_STATUS.received)
      return
    if (status !== SHOP_ORDER_STATUS.shipped)
      throw new Refusal('订单尚未发货')
    // Opens the order for a review, and starts the period for refunds.
    updateShopOrder(id, { status: SHOP_ORDER_STATUS.received, receivedAt: now() })
  })
  /**
   * Throws unless the order is paid. The app calls this after a payment, but that alone doesn't mark the order as paid:
   * only money that has arrived does.
   */
  route.post('/api/order/payNotify', (request) => {
    const { payStatus } = getOwnOrder(request)
    // Compares the numbers of the states, so each state that counts as unpaid must have a number
    // below `yes`.
    if (payStatus < SHOP_PAY_STATUS.yes)
      throw new Refusal('订单尚未支付')
  })
  route.post('/api/order/urge', (request) => {
    const { id, status } = getOwnOrder(request)
    // Ignores orders in other states without an error. Urging again replaces the earlier time.
    if (status === SHOP_ORDER_STATUS.paid)
      updateShopOrder(id, { urgedAt: now() })
  })

  route.post('/api/order/return', requestAfterSale)
  route.post('/api/order/getAfterDetails', latestAfterSaleOf)
  route.post('/api/order/cancelApply', (request) => {
    const { id } = getOwnOrder(request)
    const open = findOpenRefundRequest(id)
    // Repeating a withdrawal succeeds without a change, for instance if the response to the first
    // one was lost.
    if (!open && afterSalesOf(id).at(-1)?.status === AFTER_SALE_STATUS.revoked)
      return
    // Reached if no request is open and the last one wasn't withdrawn by the buyer.
    if (!open)
      throw new Refusal('售后已处理完成，不能撤销')
    afterSales.change(open.id, { status: AFTER_SALE_STATUS.revoked })
    // Returns the order to the state from which `requestAfterSale` accepts a request, so the buyer
    // can file another one.
    updateShopOrder(id, { payStatus: SHOP_PAY_STATUS.yes })
  })
  route.post('/api/user/comment/evaluate', reviewOrder)
}
