import type { Call, Routes } from '../../kernel'
import type { Goods } from '../../world/shop/goods'
import type { FollowedShop, GoodsDetail, Product, ShopInfo, ShopPage } from '@/wire/shop'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { pageOf, pictured, productOf, shopOf, soldOf } from '../../shop/answers'
import { collectedGoods, goods, goodsOf, isListed, shopFans, shops } from '../../world/shop/goods'

/** Every word has to be found, in the name or the kind. */
function found(keyword: string): (one: Readonly<Goods>) => boolean {
  const words = keyword.toLowerCase().split(/\s+/).filter(Boolean).slice(0, 10)
  return ({ name, kind, shopId }) => {
    const text = `${name} ${kind} ${shops.get(shopId)?.title ?? ''}`.toLowerCase()
    return words.every(word => text.includes(word))
  }
}

const priceOf = ({ skus: [{ price, scorePrice }] }: Readonly<Goods>) => Number(price) + Number(scorePrice) / 10

const ORDERS = new Map<string, (one: Readonly<Goods>, other: Readonly<Goods>) => number>(Object.entries({
  saleVolume: (one, other) => soldOf(other) - soldOf(one),
  productPrice: (one, other) => priceOf(one) - priceOf(other),
  createTime: (one, other) => other.createtime - one.createtime,
}))
/** A mixed window: neighbours of one kind are spread, and the same ones stand in the same place tomorrow. */
const mixed = (one: Readonly<Goods>, other: Readonly<Goods>) => (one.id * 73) % 397 - (other.id * 73) % 397 || one.id - other.id

function listed(call: Call): ShopPage<Product> {
  const { fields } = call
  const shopId = fields.number('shopId', 0)
  const onSale = fields.has('productStatus')
  const all = (shopId ? goodsOf(shopId) : goods.all())
    .filter(one => isListed(one) && (!onSale || one.onSale) && found(fields.text('keyword', '').slice(0, 100))(one))
    .sort(ORDERS.get(fields.text('sortField', '')) ?? mixed)
  return pageOf(fields.text('sortOrder', '') === 'desc' ? all.reverse() : all, call, one => productOf(call, one))
}

const goodsById = ({ fields }: Pick<Call, 'fields'>): Readonly<Goods> => {
  const one = goods.get(fields.number('productId'))
  if (!one)
    throw new Refusal('商品已不存在')
  return one
}

function detailOf(call: Call): GoodsDetail {
  const one = goodsById(call)
  const at = (path: string) => path && pictured(call, path)
  return {
    item: {
      productId: one.id,
      shopId: one.shopId,
      productName: one.name,
      picUrl: at(one.pictures[0]),
      freeShipping: one.freight,
      saleVolume: soldOf(one),
      deliveryTimeType: one.days,
      productStatus: one.onSale ? 1 : 0,
    },
    picList: one.pictures.map(path => ({ picUrl: at(path) })),
    attrList: one.attributes,
    skus: one.skus.map(sku => ({ ...sku, picUrl: at(sku.picUrl) })),
    specs: one.specs.map(({ name, values }) => ({ name, values: values.map(value => ({ ...value, picUrl: at(value.picUrl) })) })),
    descArr: one.details.map(at),
  }
}

function shopById(call: Call): ShopInfo {
  const shop = shops.get(call.fields.number('shopId'))
  if (!shop)
    throw new Refusal('店铺不存在')
  return shopOf(call, shop, call.actor.id)
}

/** Marks or unmarks; what is so already stays so. */
function mark({ all, find }: typeof shopFans, uid: number, of: number, marked: boolean): void {
  const known = find(uid, of)
  if (known && !marked)
    all.remove(known.id)
  else if (!known && marked)
    all.add({ uid, of, createtime: now() })
}

const newestFirst = <T extends { id: number }>(all: T[]) => all.sort((one, other) => other.id - one.id)

export function products(route: Routes) {
  route.get('/api/product/product/list', listed)
  route.get('/api/product/product/detail', detailOf)
  route.get('/api/product/product/isCollect', (call): boolean => !!collectedGoods.find(call.actor.id, goodsById(call).id))
  route.post('/api/user/collectProduct/save', (call): void => mark(collectedGoods, call.actor.id, goodsById(call).id, true))
  route.post('/api/user/collectProduct/cancel', ({ actor, fields }): void => mark(collectedGoods, actor.id, fields.number('productId'), false))
  route.get('/api/user/collectProduct/list', (call): ShopPage<Product> =>
    pageOf(newestFirst(collectedGoods.by(call.actor.id)).flatMap(({ of }) => goods.get(of) ?? []).filter(isListed), call, one => productOf(call, one)))

  route.post('/api/shop/shop/productShopInfo', shopById)
  route.post('/api/shop/shop/indexInfo', shopById)
  route.get('/api/shop/shop/detail', shopById)
  route.post('/api/shop/fans/follow', (call): void => mark(shopFans, call.actor.id, shopById(call).shopId, true))
  route.post('/api/shop/fans/unFollow', ({ actor, fields }): void => mark(shopFans, actor.id, fields.number('shopId'), false))
  route.post('/api/shop/fans/followList', (call): ShopPage<FollowedShop> => {
    const keyword = call.fields.text('keyword', '').trim().toLowerCase()
    const followed = newestFirst(shopFans.by(call.actor.id)).flatMap(({ of, createtime }) => {
      const shop = shops.get(of)
      return shop && !shop.hasClosed && shop.title.toLowerCase().includes(keyword) ? { shop, createtime } : []
    })
    return pageOf(followed, call, ({ shop, createtime }) => ({ shopId: shop.id, shopTitle: shop.title, shopLogo: pictured(call, shop.logo), followTime: createtime }))
  })
}
