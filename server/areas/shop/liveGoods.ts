/*
 * Lets a seller manage the goods of a live room: list them with sales figures, add, present and
 * remove them, and look up recent ones. Every handler starts at `getOwnShelf`, which refuses users
 * who aren't in `liveSellers` and creates an empty shelf on first use. Handlers never edit the
 * arrays of a shelf; they build new ones and pass them to `liveShelves.change`. Revenue and order
 * counts aren't kept on the shelf but computed from the orders at each request.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Goods } from '../../world/shop/goods'
import type { LiveShelf } from '../../world/shop/sellers'
import type { LiveGoodsPage, Product, ShopPage } from '@/wire/shop'
import { addAmounts } from '@/common/amounts'
import { MAX_LIVE_GOODS } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { toPictureUrl, toProduct, toRequestedShopPage } from '../../shop/format'
import { cashPriceOfOrder, countsAsSold } from '../../shop/orders'
import { collectedGoods, goods, isFromOpenShop, shops } from '../../world/shop/goods'
import { ordersOfGoods } from '../../world/shop/orders'
import { liveSellers, liveShelves } from '../../world/shop/sellers'

/**
 * Bounds the list of removed goods, which would otherwise grow with each removal. The ids that
 * were removed longest ago drop out first.
 */
const MAX_EARLIER = 50

/** Returns the goods that the user sells in live rooms; throws unless the user may sell there. */
function getOwnShelf({ actor }: SignedInRequest): Readonly<LiveShelf> {
  if (!liveSellers.get(actor.id))
    throw new Refusal('请先开通直播带货')
  return liveShelves.get(actor.id) ?? liveShelves.add({ id: actor.id, goods: [], earlier: [] })
}

/**
 * Revenue and order counts both start from this filter, so they agree on which orders count.
 */
const soldOrders = (id: number) => ordersOfGoods(id).filter(countsAsSold)
const salesOf = (id: number) => addAmounts(soldOrders(id).map(cashPriceOfOrder))

/**
 * The values by which goods can be sorted. 2: revenue; 3: orders per user who has saved the goods; 4: number of those
 * users
 */
const SORT_VALUES: Record<number, (id: number) => number> = {
  2: id => Number(salesOf(id)),
  // The divisor is at least 1, so goods that nobody has saved don't cause a division by zero: 6
  // orders and no savers give 6, 6 orders and 4 savers give 1.5.
  3: id => soldOrders(id).length / Math.max(1, collectedGoods.on(id).length),
  4: id => collectedGoods.on(id).length,
}

function listLiveGoods(request: SignedInRequest): LiveGoodsPage {
  const shelf = getOwnShelf(request)
  // Type 1, the default, has no entry in the table, nor has an unknown type. `sortValue` is then
  // undefined, and the goods keep the order of the shelf.
  const sortValue = SORT_VALUES[request.fields.number('type', 1)]
  // Goods whose record is gone stay on the shelf but are skipped here. The lookup with `!` further
  // down relies on this filter.
  const listedGoods = shelf.goods.filter(({ id }) => goods.get(id) && isFromOpenShop(goods.get(id)!))
  // Puts the highest value first. Goods with equal values keep their order on the shelf, because
  // the sort is stable.
  const sortedGoods = sortValue ? [...listedGoods].sort((one, other) => sortValue(other.id) - sortValue(one.id)) : listedGoods
  return {
    sales: addAmounts(listedGoods.map(({ id }) => salesOf(id))),
    orders: listedGoods.reduce((sum, { id }) => sum + soldOrders(id).length, 0),
    goods: sortedGoods.map(({ id, ranking }) => {
      const one = goods.get(id)!
      return {
        productId: id,
        ranking,
        image: toPictureUrl(request, one.pictures[0]),
        isExplaining: shelf.explaining === id,
        title: one.name,
        type: `${shops.get(one.shopId)?.title ?? ''} ${one.kind}`,
        discounts: [`${24 * one.days}小时内发货`, '7天无理由退货'],
        price: one.skus[0].price,
        points: one.skus[0].scorePrice,
      }
    }),
  }
}

function addLiveGoods(request: SignedInRequest): void {
  const shelf = getOwnShelf(request)
  // Goods that are on the shelf already are skipped rather than refused, so they keep their number
  // and place.
  const newIds = request.fields.ids('productIds').filter(id => goods.get(id)?.onSale && !shelf.goods.some(one => one.id === id))
  // Checks the whole batch before anything changes: either all new goods fit, or none is added.
  if (shelf.goods.length + newIds.length > MAX_LIVE_GOODS)
    throw new Refusal(`直播商品最多${MAX_LIVE_GOODS}件`)
  // Continues after the highest number, not after the count: with the numbers 1, 2 and 5, new
  // goods get 6 and 7, whereas counting would give 4 and then 5 twice. The leading 0 makes the
  // first number 1 on an empty shelf, where `Math.max` would otherwise return -Infinity.
  const last = Math.max(0, ...shelf.goods.map(({ ranking }) => ranking))
  liveShelves.change(shelf.id, { goods: [...shelf.goods, ...newIds.map((id, at) => ({ id, ranking: last + at + 1 }))] })
}

/** Marks the goods that the anchor presents now. They move to the top of the list, but keep their number. */
function startExplaining(request: SignedInRequest): void {
  const shelf = getOwnShelf(request)
  const id = request.fields.number('productId')
  const chosen = shelf.goods.find(one => one.id === id)
  if (!chosen)
    throw new Refusal('商品已不在直播间')
  liveShelves.change(shelf.id, { explaining: id, goods: [chosen, ...shelf.goods.filter(one => one !== chosen)] })
}

function removeLiveGoods(request: SignedInRequest): void {
  const shelf = getOwnShelf(request)
  const id = request.fields.number('productId')
  // Clears `explaining` if these goods are being presented, because it would otherwise point to
  // goods that have left the shelf. An id that is in `earlier` already moves to the front instead
  // of appearing twice.
  liveShelves.change(shelf.id, {
    goods: shelf.goods.filter(one => one.id !== id),
    explaining: shelf.explaining === id ? undefined : shelf.explaining,
    earlier: [id, ...shelf.earlier.filter(one => one !== id)].slice(0, MAX_EARLIER),
  })
}

export function liveGoodsRoutes(route: Routes) {
  route.post('/api/live/goods/list', listLiveGoods)
  route.post('/api/live/goods/add', addLiveGoods)
  route.post('/api/live/goods/explain', startExplaining)
  // Ends the presentation only. The goods stay at the top of the shelf, where `startExplaining`
  // has put them.
  route.post('/api/live/goods/cancel', (request): void => void liveShelves.change(getOwnShelf(request).id, { explaining: undefined }))
  route.post('/api/live/goods/remove', removeLiveGoods)
  /**
   * Returns the goods that the anchor sells in the live room now or has sold there before, if they are still on sale.
   */
  route.get('/api/live/goods/recent', (request): ShopPage<Product> => {
    const { goods: now, earlier } = getOwnShelf(request)
    // A set keeps the first occurrence, so goods that were removed and then added again appear
    // once, among the current ones.
    const ids = [...new Set([...now.map(({ id }) => id), ...earlier])]
    const onSale = ids.flatMap((id): Readonly<Goods>[] => goods.get(id)?.onSale ? [goods.get(id)!] : [])
    return toRequestedShopPage(onSale, request, one => toProduct(request, one))
  })
}
