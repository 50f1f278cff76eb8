/*
 * Lets buyers search and view goods, view shops, save goods and follow shops. Lists go through the
 * same steps: select the records, filter and sort them, and let `toRequestedShopPage` cut out the
 * page, so that only entries the user can see count for paging. Saved goods and followed shops are
 * both marks, records that connect a user with an id, and `setMark` writes both kinds.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { Goods } from '../../world/shop/goods'
import type { FollowedShop, GoodsDetail, Product, ShopInfo, ShopPage } from '@/wire/shop'
import { ON_SALE } from '@/wire/shop'
import { now } from '../../clock'
import { Refusal } from '../../refusal'
import { toPictureUrl, toProduct, toRequestedShopPage, toShopInfo, unitsSoldOf } from '../../shop/format'
import { collectedGoods, goods, goodsOf, isFromOpenShop, shopFans, shops } from '../../world/shop/goods'

/** Creates a filter for goods that contain every search word in name, kind or shop name. */
function createSearchFilter(keyword: string): (one: Readonly<Goods>) => boolean {
  // Splitting leaves empty strings at outer spaces and for an empty keyword, which
  // `filter(Boolean)` removes. Without words, `every` returns true and all goods match. Words
  // after the tenth are ignored.
  const words = keyword.toLowerCase().split(/\s+/).filter(Boolean).slice(0, 10)
  return ({ name, kind, shopId }) => {
    const text = `${name} ${kind} ${shops.get(shopId)?.title ?? ''}`.toLowerCase()
    // The words may be spread over the fields in any order: one can match the name of the goods
    // and another the shop's title.
    return words.every(word => text.includes(word))
  }
}

/**
 * Combines cash and points into one number for sorting, with 10 points counting as 1 of the
 * currency: a price of 20 plus 50 points gives 25. Looks at the first variant only, and throws if
 * there is none.
 */
const priceOf = ({ skus: [{ price, scorePrice }] }: Readonly<Goods>) => Number(price) + Number(scorePrice) / 10

/**
 * The key comes from the request. In a map, a key such as `constructor` finds nothing, whereas a
 * plain object would return an inherited function.
 */
const COMPARATORS = new Map<string, (one: Readonly<Goods>, other: Readonly<Goods>) => number>(Object.entries({
  saleVolume: (one, other) => unitsSoldOf(other) - unitsSoldOf(one),
  productPrice: (one, other) => priceOf(one) - priceOf(other),
  createTime: (one, other) => other.createtime - one.createtime,
}))
/** Sorts goods if nothing else is chosen: mixes the kinds, always in the same way. */
const compareInMixedOrder = (one: Readonly<Goods>, other: Readonly<Goods>) => (one.id * 73) % 397 - (other.id * 73) % 397 || one.id - other.id

function listProducts(request: SignedInRequest): ShopPage<Product> {
  const { fields } = request
  const shopId = fields.number('shopId', 0)
  // Only the presence of the field matters, not its value. Without it, the list includes goods
  // that aren't on sale.
  const onSale = fields.has('productStatus')
  // `filter` creates a new array, so neither `sort` nor `reverse` below affects the stored goods.
  const all = (shopId ? goodsOf(shopId) : goods.all())
    .filter(one => isFromOpenShop(one) && (!onSale || one.onSale) && createSearchFilter(fields.text('keyword', '').slice(0, 100))(one))
    .sort(COMPARATORS.get(fields.text('sortField', '')) ?? compareInMixedOrder)
  return toRequestedShopPage(fields.text('sortOrder', '') === 'desc' ? all.reverse() : all, request, one => toProduct(request, one))
}

/**
 * Needs nothing but the fields. Throws for unknown goods but not for those that are off sale, so
 * their details can still be opened.
 */
const goodsById = ({ fields }: Pick<SignedInRequest, 'fields'>): Readonly<Goods> => {
  const one = goods.get(fields.number('productId'))
  if (!one)
    throw new Refusal('商品已不存在')
  return one
}

function toGoodsDetail(request: SignedInRequest): GoodsDetail {
  const one = goodsById(request)
  // Leaves an empty path as it is, so a variant or value without a picture doesn't get a URL that
  // leads nowhere.
  const at = (path: string) => path && toPictureUrl(request, path)
  return {
    item: {
      productId: one.id,
      shopId: one.shopId,
      productName: one.name,
      picUrl: at(one.pictures[0]),
      freeShipping: one.freight,
      saleVolume: unitsSoldOf(one),
      deliveryTimeType: one.days,
      productStatus: one.onSale ? ON_SALE : 0,
    },
    picList: one.pictures.map(path => ({ picUrl: at(path) })),
    attrList: one.attributes,
    skus: one.skus.map(sku => ({ ...sku, picUrl: at(sku.picUrl) })),
    specs: one.specs.map(({ name, values }) => ({ name, values: values.map(value => ({ ...value, picUrl: at(value.picUrl) })) })),
    descArr: one.details.map(at),
  }
}

/**
 * Serves three routes that return the same data, and gives the follow route its check that the
 * shop exists.
 */
function shopById(request: SignedInRequest): ShopInfo {
  const shop = shops.get(request.fields.number('shopId'))
  if (!shop)
    throw new Refusal('店铺不存在')
  return toShopInfo(request, shop, request.actor.id)
}

/** Follows a shop or saves goods, or undoes that if `marked` is false. Repeating it changes nothing. */
function setMark({ all, find }: typeof shopFans, uid: number, of: number, marked: boolean): void {
  // Looks for the mark first, so a user has at most one for the same target. `of` is the id of
  // goods or of a shop, depending on the collection passed in.
  const mark = find(uid, of)
  if (mark && !marked)
    all.remove(mark.id)
  else if (!mark && marked)
    all.add({ uid, of, createtime: now() })
}

/**
 * Uses the id as the age, so it relies on later records having higher ids.
 */
const newestFirst = <T extends { id: number }>(all: T[]) => all.sort((one, other) => other.id - one.id)

export function buyerProductAndShopRoutes(route: Routes) {
  route.get('/api/product/product/list', listProducts)
  route.get('/api/product/product/detail', toGoodsDetail)
  route.get('/api/product/product/isCollect', (request): boolean => !!collectedGoods.find(request.actor.id, goodsById(request).id))
  route.post('/api/user/collectProduct/save', (request): void => setMark(collectedGoods, request.actor.id, goodsById(request).id, true))
  // Doesn't look up the goods, unlike saving, so that a mark can be removed even if its goods no
  // longer exist.
  route.post('/api/user/collectProduct/cancel', ({ actor, fields }): void => setMark(collectedGoods, actor.id, fields.number('productId'), false))
  // Skips marks whose goods are gone or whose shop isn't open, but doesn't delete them: they
  // reappear if the shop opens again.
  route.get('/api/user/collectProduct/list', (request): ShopPage<Product> =>
    toRequestedShopPage(newestFirst(collectedGoods.by(request.actor.id)).flatMap(({ of }) => goods.get(of) ?? []).filter(isFromOpenShop), request, one => toProduct(request, one)))

  route.post('/api/shop/shop/productShopInfo', shopById)
  route.post('/api/shop/shop/indexInfo', shopById)
  route.get('/api/shop/shop/detail', shopById)
  route.post('/api/shop/fans/follow', (request): void => setMark(shopFans, request.actor.id, shopById(request).shopId, true))
  // Works without the shop's record too, for the same reason as with saved goods.
  route.post('/api/shop/fans/unFollow', ({ actor, fields }): void => setMark(shopFans, actor.id, fields.number('shopId'), false))
  route.post('/api/shop/fans/followList', (request): ShopPage<FollowedShop> => {
    const keyword = request.fields.text('keyword', '').trim().toLowerCase()
    // `createtime` belongs to the mark, not to the shop, so `followTime` tells when the user
    // followed it.
    const followed = newestFirst(shopFans.by(request.actor.id)).flatMap(({ of, createtime }) => {
      const shop = shops.get(of)
      return shop && !shop.hasClosed && shop.title.toLowerCase().includes(keyword) ? { shop, createtime } : []
    })
    return toRequestedShopPage(followed, request, ({ shop, createtime }) => ({ shopId: shop.id, shopTitle: shop.title, shopLogo: toPictureUrl(request, shop.logo), followTime: createtime }))
  })
}
