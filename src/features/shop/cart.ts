import type { CartItemWithShop } from '@/wire/shop'
import { cartGetCount as askCount, cartList, cartRemoveItem, cartUpdateItem } from '@/api/shop/cart'
import { createLatestResponseHandler } from '@/common/flow/createLatestResponseHandler'
import { useShop } from '@/store/shop'

const PAGE_SIZE = 50
const ON_SALE = 1

export const isOnSale = ({ status }: Pick<CartItemWithShop, 'status'>): boolean => status === ON_SALE

function storeItems(items: CartItemWithShop[]): void {
  const shop = useShop()
  shop.cart = items
  shop.cartCount = items.filter(isOnSale).length
}

/** Loads all pages of the cart, and returns the items in the server's order. */
async function fetchCart(quiet: boolean): Promise<CartItemWithShop[]> {
  const lines: CartItemWithShop[] = []
  for (let page = 1, seen = 0, total = 1; seen < total; page++) {
    const { data } = await cartList(page, PAGE_SIZE, quiet)
    const pageItems = data.data.flatMap(([shop, shopItems]) => shopItems.map(line => ({ ...line, shop })))
    lines.push(...pageItems.filter(one => lines.every(({ cartId }) => cartId !== one.cartId)))
    // Some servers don't return a total: the first page that isn't full is then the last one.
    total = data.total || (pageItems.length < PAGE_SIZE ? 0 : Infinity)
    seen = pageItems.length ? page * PAGE_SIZE : Infinity
  }
  return lines
}

const latestCart = createLatestResponseHandler(storeItems)
export const refreshCart = (quiet = false): Promise<void> => latestCart.track(fetchCart(quiet))

/**
 * Stores the cart after a change. If it's being loaded at the moment, that response may still lack the change, so the
 * cart is loaded again.
 */
function applyChange(lines: CartItemWithShop[]): void {
  storeItems(lines)
  if (latestCart.invalidate())
    refreshCart(true).catch(() => {})
}

export async function changeCartQuantity({ cartId, skuId, valueId }: CartItemWithShop, quantity: number): Promise<void> {
  try {
    await cartUpdateItem({ cartId, skuId, valueId, quantity })
  }
  catch (error) {
    // The server may have changed the quantity all the same, or the item may have been removed on another device: loads
    // the cart again.
    refreshCart(true).catch(() => {})
    throw error
  }
  applyChange(useShop().cart.map(one => one.cartId === cartId ? { ...one, quantity } : one))
}

export async function removeCartItems(cartIds: number[]): Promise<void> {
  await cartRemoveItem(cartIds)
  applyChange(useShop().cart.filter(({ cartId }) => !cartIds.includes(cartId)))
}

export function groupByShop(lines: readonly CartItemWithShop[]): CartItemWithShop[][] {
  const groups = new Map<string, CartItemWithShop[]>()
  for (const line of lines)
    groups.set(line.shop, [...groups.get(line.shop) ?? [], line])
  return [...groups.values()]
}

/** Updates the number on the cart's badge. If the request fails, the badge stays unchanged. */
export async function cartGetCount(): Promise<void> {
  const { data } = await askCount()
  useShop().cartCount = data
}
