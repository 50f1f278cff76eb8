import type { Call, Routes } from '../../kernel'
import type { CartLine } from '../../world/shop/buyers'
import type { CartItem } from '@/wire/shop'
import { Refusal } from '../../refusal'
import { pictured } from '../../shop/answers'
import { chosenGoods, quantityOf } from '../../shop/buying'
import { ownLine } from '../../shop/own'
import { cartLines, cartOf } from '../../world/shop/buyers'
import { goods, shops, skuOf, specText } from '../../world/shop/goods'

const MOST_LINES = 200
const ON_SALE = 1
const GONE = 0

/** A line as the cart shows it; goods that have gone altogether leave nothing to show. */
function written(call: Call, { id, goodsId, skuId, quantity, checked }: Readonly<CartLine>): CartItem | undefined {
  const one = goods.get(goodsId)
  if (!one)
    return undefined
  const sku = skuOf(one, skuId)
  return {
    cartId: id,
    productId: goodsId,
    productName: one.name,
    skuId,
    valueId: sku?.specValues.join(',') ?? '',
    skuData: sku ? specText(one, sku) : '',
    quantity,
    productPrice: sku?.price ?? '0',
    scorePrice: sku?.scorePrice ?? '0',
    picUrl: pictured(call, sku?.picUrl ?? one.pictures[0]),
    shopTitle: shops.get(one.shopId)?.title ?? '',
    status: one.onSale && sku ? ON_SALE : GONE,
    checked,
  }
}

const isOnSale = ({ goodsId, skuId }: Readonly<CartLine>) => {
  const one = goods.get(goodsId)
  return !!one?.onSale && !!skuOf(one, skuId)
}

const sameLine = (uid: number, skuId: number, except = 0) => cartOf(uid).find(line => line.skuId === skuId && line.id !== except)

function put(call: Call): void {
  const { id: uid } = call.actor
  const { one, sku } = chosenGoods(call.fields)
  const quantity = quantityOf(call.fields.number('quantity'))
  const same = sameLine(uid, sku.skuId)
  call.created = same?.id
  if (same)
    return void cartLines.change(same.id, { quantity: quantityOf(same.quantity + quantity) })
  if (cartOf(uid).length >= MOST_LINES)
    throw new Refusal('购物车已满，请先清理')
  call.created = cartLines.add({ uid, goodsId: one.id, skuId: sku.skuId, quantity }).id
}

/** Another specification that stands in the cart already takes this line in. */
function change(call: Call): void {
  const { fields } = call
  const line = ownLine(call, fields.number('cartId'))
  const { sku } = chosenGoods(fields, line.goodsId)
  const same = sameLine(line.uid, sku.skuId, line.id)
  // Refused before anything is taken out of the cart
  const quantity = quantityOf(quantityOf(fields.number('quantity')) + (same?.quantity ?? 0))
  if (same)
    cartLines.remove(same.id)
  cartLines.change(line.id, { skuId: sku.skuId, quantity })
}

export function cart(route: Routes) {
  route.get('/api/cart/cart/getCount', ({ actor }): number => cartOf(actor.id).filter(isOnSale).length)

  /** A list for each shop, under its number; the newest line first */
  route.post('/api/cart/cart/list', (call): { data: Record<string, CartItem[]>, total: number } => {
    const { fields, actor } = call
    const [page, size] = [fields.number('page', 1), fields.number('size', 50)]
    const lines = cartOf(actor.id).sort((one, other) => other.id - one.id)
    const data: Record<string, CartItem[]> = {}
    for (const line of lines.slice((page - 1) * size, page * size)) {
      const item = written(call, line)
      if (item)
        (data[`shop${goods.get(line.goodsId)!.shopId}`] ??= []).push(item)
    }
    return { data, total: lines.length }
  })
  route.once.post('/api/cart/cart/addToCart', put, cartLines)
  route.post('/api/cart/cart/updateItem', change)
  route.post('/api/cart/cart/updateCheck', (call) => {
    const checked = call.fields.text('checked') === 'true'
    const lines = call.fields.ids('cartIds').map(id => ownLine(call, id))
    lines.forEach(({ id }) => cartLines.change(id, { checked }))
  })
  route.post('/api/cart/cart/removeItem', ({ actor, fields }) => {
    for (const id of fields.ids('cartIds')) {
      if (cartLines.get(id)?.uid === actor.id)
        cartLines.remove(id)
    }
  })
}
