import type { Call, Routes } from '../../kernel'
import type { Goods } from '../../world/shop/goods'
import type { Shelf } from '../../world/shop/sellers'
import type { LiveGoodsPage, Product, ShopPage } from '@/wire/shop'
import { total } from '@/common/sums'
import { MOST_LIVE_GOODS } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { pageOf, pictured, productOf } from '../../shop/answers'
import { cashOf, isSold } from '../../shop/orders'
import { collectedGoods, goods, isListed, shops } from '../../world/shop/goods'
import { ordersOfGoods } from '../../world/shop/orders'
import { liveSellers, shelves } from '../../world/shop/sellers'

const MOST_EARLIER = 50

/** Only who may sell in his broadcasts has a shelf; the actor's own, and nobody else's. */
function shelfOf({ actor }: Call): Readonly<Shelf> {
  if (!liveSellers.get(actor.id))
    throw new Refusal('请先开通直播带货')
  return shelves.get(actor.id) ?? shelves.add({ id: actor.id, goods: [], earlier: [] })
}

const soldOrders = (id: number) => ordersOfGoods(id).filter(isSold)
const salesOf = (id: number) => total(soldOrders(id).map(cashOf))

/** By money, by buyers for each who wants it, and by who wants it */
const WEIGHTS: Record<number, (id: number) => number> = {
  2: id => Number(salesOf(id)),
  3: id => soldOrders(id).length / Math.max(1, collectedGoods.on(id).length),
  4: id => collectedGoods.on(id).length,
}

function listed(call: Call): LiveGoodsPage {
  const shelf = shelfOf(call)
  const weight = WEIGHTS[call.fields.number('type', 1)]
  const known = shelf.goods.filter(({ id }) => goods.get(id) && isListed(goods.get(id)!))
  const shown = weight ? [...known].sort((one, other) => weight(other.id) - weight(one.id)) : known
  return {
    sales: total(known.map(({ id }) => salesOf(id))),
    orders: known.reduce((sum, { id }) => sum + soldOrders(id).length, 0),
    goods: shown.map(({ id, ranking }) => {
      const one = goods.get(id)!
      return {
        productId: id,
        ranking,
        image: pictured(call, one.pictures[0]),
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

function add(call: Call): void {
  const shelf = shelfOf(call)
  const fresh = call.fields.ids('productIds').filter(id => goods.get(id)?.onSale && !shelf.goods.some(one => one.id === id))
  if (shelf.goods.length + fresh.length > MOST_LIVE_GOODS)
    throw new Refusal(`直播商品最多${MOST_LIVE_GOODS}件`)
  const last = Math.max(0, ...shelf.goods.map(({ ranking }) => ranking))
  shelves.change(shelf.id, { goods: [...shelf.goods, ...fresh.map((id, at) => ({ id, ranking: last + at + 1 }))] })
}

/** What is explained stands first, and keeps its number. */
function explain(call: Call): void {
  const shelf = shelfOf(call)
  const id = call.fields.number('productId')
  const chosen = shelf.goods.find(one => one.id === id)
  if (!chosen)
    throw new Refusal('商品已不在直播间')
  shelves.change(shelf.id, { explaining: id, goods: [chosen, ...shelf.goods.filter(one => one !== chosen)] })
}

function remove(call: Call): void {
  const shelf = shelfOf(call)
  const id = call.fields.number('productId')
  shelves.change(shelf.id, {
    goods: shelf.goods.filter(one => one.id !== id),
    explaining: shelf.explaining === id ? undefined : shelf.explaining,
    earlier: [id, ...shelf.earlier.filter(one => one !== id)].slice(0, MOST_EARLIER),
  })
}

export function liveGoods(route: Routes) {
  route.post('/api/live/goods/list', listed)
  route.post('/api/live/goods/add', add)
  route.post('/api/live/goods/explain', explain)
  route.post('/api/live/goods/cancel', (call): void => void shelves.change(shelfOf(call).id, { explaining: undefined }))
  route.post('/api/live/goods/remove', remove)
  /** What the anchor has shown before or shows now */
  route.get('/api/live/goods/recent', (call): ShopPage<Product> => {
    const { goods: now, earlier } = shelfOf(call)
    const ids = [...new Set([...now.map(({ id }) => id), ...earlier])]
    const onSale = ids.flatMap((id): Readonly<Goods>[] => goods.get(id)?.onSale ? [goods.get(id)!] : [])
    return pageOf(onSale, call, one => productOf(call, one))
  })
}
