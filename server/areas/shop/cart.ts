/*
 * Manages the shopping cart: adding, changing, checking, removing and listing items. A cart line
 * stores only ids, quantity and the check mark; name, price and availability are looked up in the
 * goods whenever the cart is displayed. Adding and updating both keep to one line for each
 * variant, by merging quantities with `findSameItem`.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { CartLine } from '../../world/shop/buyers'
import type { CartItem } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { ensureValidQuantity, getRequestedVariant } from '../../shop/buying'
import { toPictureUrl } from '../../shop/format'
import { getOwnCartItem } from '../../shop/ownRecords'
import { cartLines, cartOf } from '../../world/shop/buyers'
import { findSku, formatVariant, goods, shops } from '../../world/shop/goods'

const MAX_ITEMS = 200
const ON_SALE = 1
const UNAVAILABLE = 0

/** Returns a cart item as the app displays it; undefined if the goods were deleted. */
function toCartItem(request: SignedInRequest, { id, goodsId, skuId, quantity, checked }: Readonly<CartLine>): CartItem | undefined {
  const item = goods.get(goodsId)
  if (!item)
    return undefined
  // If the goods still exist but the variant is gone, the item remains in the list with price "0",
  // no variant text and the unavailable status, so the user can still see and remove it.
  const sku = findSku(item, skuId)
  return {
    cartId: id,
    productId: goodsId,
    productName: item.name,
    skuId,
    valueId: sku?.specValues.join(',') ?? '',
    skuData: sku ? formatVariant(item, sku) : '',
    quantity,
    productPrice: sku?.price ?? '0',
    scorePrice: sku?.scorePrice ?? '0',
    picUrl: toPictureUrl(request, sku?.picUrl ?? item.pictures[0]),
    shopTitle: shops.get(item.shopId)?.title ?? '',
    status: item.onSale && sku ? ON_SALE : UNAVAILABLE,
    checked,
  }
}

const isOnSale = ({ goodsId, skuId }: Readonly<CartLine>) => {
  const item = goods.get(goodsId)
  return !!item?.onSale && !!findSku(item, skuId)
}

/**
 * `except` is the line being edited, which would otherwise be found as its own duplicate when only
 * the quantity changes.
 */
const findSameItem = (uid: number, skuId: number, except = 0) => cartOf(uid).find(line => line.skuId === skuId && line.id !== except)

function addToCart(request: SignedInRequest): void {
  const { id: uid } = request.actor
  const { item, sku } = getRequestedVariant(request.fields)
  const quantity = ensureValidQuantity(request.fields.number('quantity'))
  const existingItem = findSameItem(uid, sku.skuId)
  request.created = existingItem?.id
  // The sum is validated again, because two valid quantities can add up to an invalid one. On
  // failure the line keeps its old quantity.
  if (existingItem)
    return void cartLines.change(existingItem.id, { quantity: ensureValidQuantity(existingItem.quantity + quantity) })
  // Only new lines count against the limit, so a full cart still accepts more of a variant that it
  // already contains.
  if (cartOf(uid).length >= MAX_ITEMS)
    throw new Refusal('购物车已满，请先清理')
  request.created = cartLines.add({ uid, goodsId: item.id, skuId: sku.skuId, quantity }).id
}

/** Changes the variant or quantity of a cart item. If the cart contains that variant already, the two are merged. */
function updateItem(request: SignedInRequest): void {
  const { fields } = request
  const line = getOwnCartItem(request, fields.number('cartId'))
  const { sku } = getRequestedVariant(fields, line.goodsId)
  const existingItem = findSameItem(line.uid, sku.skuId, line.id)
  // An invalid quantity throws. That must happen before the item that is merged into this one is removed.
  const quantity = ensureValidQuantity(ensureValidQuantity(fields.number('quantity')) + (existingItem?.quantity ?? 0))
  if (existingItem)
    cartLines.remove(existingItem.id)
  cartLines.change(line.id, { skuId: sku.skuId, quantity })
}

export function cartRoutes(route: Routes) {
  // Counts lines, not quantities, and leaves out what can't be bought at the moment. It can
  // therefore be lower than the `total` of the list.
  route.get('/api/cart/cart/getCount', ({ actor }): number => cartOf(actor.id).filter(isOnSale).length)

  /** Returns the cart items grouped by shop, latest first. The keys are "shop" and the id, such as "shop12". */
  route.post('/api/cart/cart/list', (request): { data: Record<string, CartItem[]>, total: number } => {
    const { fields, actor } = request
    const [page, size] = [fields.number('page', 1), fields.number('size', 50)]
    const lines = cartOf(actor.id).sort((one, other) => other.id - one.id)
    const data: Record<string, CartItem[]> = {}
    // The page is cut before lines with deleted goods are dropped, so it can hold fewer than
    // `size` items. `total` also counts those lines. Page 2 with size 50 covers index 50 to 99.
    for (const line of lines.slice((page - 1) * size, page * size)) {
      const item = toCartItem(request, line)
      // An item exists only if its goods do, which is why the next line can read the shop without
      // another check.
      if (item)
        (data[`shop${goods.get(line.goodsId)!.shopId}`] ??= []).push(item)
    }
    return { data, total: lines.length }
  })
  route.once.post('/api/cart/cart/addToCart', addToCart, cartLines)
  route.post('/api/cart/cart/updateItem', updateItem)
  route.post('/api/cart/cart/updateCheck', (request) => {
    const checked = request.fields.text('checked') === 'true'
    // Resolves every id before changing the first line, so a refusal for one of them leaves the
    // whole cart unchanged.
    const lines = request.fields.ids('cartIds').map(id => getOwnCartItem(request, id))
    lines.forEach(({ id }) => cartLines.change(id, { checked }))
  })
  route.post('/api/cart/cart/removeItem', ({ actor, fields }) => {
    for (const id of fields.ids('cartIds')) {
      // Ids that are gone or belong to someone else are skipped without an error, so repeating a
      // removal succeeds and the other ids are still handled.
      if (cartLines.get(id)?.uid === actor.id)
        cartLines.remove(id)
    }
  })
}
