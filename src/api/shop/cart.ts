import type { Sku } from '@/wire/shop'
import { list, number, objectAsEntries, record } from '@/common/schema'
import { cartItem } from '@/wire/shop'
import { forgetAttempts } from '../writes/pendingWrites'
import { shop } from './client'

export interface CartChoice {
  productId: number
  quantity: number
  skuId: number
  /** The ids of the chosen options, separated by commas */
  valueId: string
  /** The names of the chosen options, separated by slashes */
  specsValue: string
  /** The chosen variant, and its position among the product's variants */
  skuObj: Sku
  skuIndex: number
}

export interface CartChange extends Pick<CartChoice, 'skuId' | 'quantity' | 'valueId'> {
  cartId: number
}

const MAX_ITEMS = 200
/** A page of the cart's items, grouped by shop */
const cartPage = record({ data: objectAsEntries(list(cartItem)), total: number })

export const cartGetCount = () => shop({ url: '/api/cart/cart/getCount', reads: number, quiet: true })
export async function cartList(page: number, size: number, quiet = false) {
  const items = await shop({ url: '/api/cart/cart/list', method: 'post', data: { page, size }, reads: cartPage, quiet })
  forgetAttempts('cart')
  return items
}
/**
 * Adds goods to the cart. If an earlier response got lost and the goods are in the cart, the user is asked whether to
 * add them again, because the first attempt may have worked.
 */
export const addToCart = (data: CartChoice) => shop({ url: '/api/cart/cart/addToCart', method: 'post', data, makes: {
  what: `cart ${data.productId}`,
  async findExisting({ isSame }) {
    const items = (await cartList(1, MAX_ITEMS)).data.data.flatMap(([, itemsOfShop]) => itemsOfShop)
    return items.some(line => isSame ? line.skuId === data.skuId : line.productId === data.productId) ? { question: '购物车里已有这件商品，要再加一次吗？' } : undefined
  },
} })
export const cartUpdateItem = (data: CartChange) => shop({ url: '/api/cart/cart/updateItem', method: 'post', data })
/** Selects or deselects items on all of the buyer's devices. */
export const cartUpdateCheck = (data: { cartIds: number[], checked: boolean }) => shop({ url: '/api/cart/cart/updateCheck', method: 'post', data })
export const cartRemoveItem = (cartIds: number[]) => shop({ url: '/api/cart/cart/removeItem', method: 'post', data: { cartIds } })
