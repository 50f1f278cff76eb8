import type { Routes, SignedInRequest } from '../../kernel'
import type { Goods } from '../../world/shop/goods'
import type { LiveShelf } from '../../world/shop/sellers'
import type { LiveGoodsPage, Product, ShopPage } from '@/wire/shop'
import { addAmounts } from '@/common/amounts'
import { MAX_LIVE_GOODS } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { toPictureUrl, toProduct, toShopReplyPage } from '../../shop/format'
import { cashPriceOf, countsAsSold } from '../../shop/orders'
import { collectedGoods, goods, isListed, shops } from '../../world/shop/goods'
import { ordersOfGoods } from '../../world/shop/orders'
import { liveSellers, liveShelves } from '../../world/shop/sellers'

const MAX_EARLIER = 50

/** The goods in the user's own broadcasts; throws unless the user may sell there. */
function getOwnShelf({ actor }: SignedInRequest): Readonly<LiveShelf> {
  if (!liveSellers.get(actor.id))
    throw new Refusal('请先开通直播带货')
  return liveShelves.get(actor.id) ?? liveShelves.add({ id: actor.id, goods: [], earlier: [] })
}

const soldOrders = (id: number) => ordersOfGoods(id).filter(countsAsSold)
const salesOf = (id: number) => addAmounts(soldOrders(id).map(cashPriceOf))

/** Ways to sort: by revenue, by buyers per user who saved the goods, and by the number of those users */
const SORT_VALUES: Record<number, (id: number) => number> = {
  2: id => Number(salesOf(id)),
  3: id => soldOrders(id).length / Math.max(1, collectedGoods.on(id).length),
  4: id => collectedGoods.on(id).length,
}

function listLiveGoods(request: SignedInRequest): LiveGoodsPage {
  const shelf = getOwnShelf(request)
  const weight = SORT_VALUES[request.fields.number('type', 1)]
  const known = shelf.goods.filter(({ id }) => goods.get(id) && isListed(goods.get(id)!))
  const shown = weight ? [...known].sort((one, other) => weight(other.id) - weight(one.id)) : known
  return {
    sales: addAmounts(known.map(({ id }) => salesOf(id))),
    orders: known.reduce((sum, { id }) => sum + soldOrders(id).length, 0),
    goods: shown.map(({ id, ranking }) => {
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
  const fresh = request.fields.ids('productIds').filter(id => goods.get(id)?.onSale && !shelf.goods.some(one => one.id === id))
  if (shelf.goods.length + fresh.length > MAX_LIVE_GOODS)
    throw new Refusal(`直播商品最多${MAX_LIVE_GOODS}件`)
  const last = Math.max(0, ...shelf.goods.map(({ ranking }) => ranking))
  liveShelves.change(shelf.id, { goods: [...shelf.goods, ...fresh.map((id, at) => ({ id, ranking: last + at + 1 }))] })
}

/** Marks the goods that the anchor presents now. They move to the top, but keep their number. */
function explain(request: SignedInRequest): void {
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
  liveShelves.change(shelf.id, {
    goods: shelf.goods.filter(one => one.id !== id),
    explaining: shelf.explaining === id ? undefined : shelf.explaining,
    earlier: [id, ...shelf.earlier.filter(one => one !== id)].slice(0, MAX_EARLIER),
  })
}

export function liveGoodsRoutes(route: Routes) {
  route.post('/api/live/goods/list', listLiveGoods)
  route.post('/api/live/goods/add', addLiveGoods)
  route.post('/api/live/goods/explain', explain)
  route.post('/api/live/goods/cancel', (request): void => void liveShelves.change(getOwnShelf(request).id, { explaining: undefined }))
  route.post('/api/live/goods/remove', removeLiveGoods)
  /** The goods that the anchor has sold before or sells now */
  route.get('/api/live/goods/recent', (request): ShopPage<Product> => {
    const { goods: now, earlier } = getOwnShelf(request)
    const ids = [...new Set([...now.map(({ id }) => id), ...earlier])]
    const onSale = ids.flatMap((id): Readonly<Goods>[] => goods.get(id)?.onSale ? [goods.get(id)!] : [])
    return toShopReplyPage(onSale, request, one => toProduct(request, one))
  })
}
