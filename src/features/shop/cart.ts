import type { CartItemWithShop } from '@/wire/shop'
import { cartGetCount as askCount, cartList, cartRemoveItem, cartUpdateItem } from '@/api/shop/cart'
import { applyLatestOnly } from '@/common/flow/latestOnly'
import { useShop } from '@/store/shop'

const PAGE_SIZE = 50
const ON_SALE = 1

export const isOnSale = ({ status }: Pick<CartItemWithShop, 'status'>): boolean => status === ON_SALE

function storeItems(items: CartItemWithShop[]): void {
  const shop = useShop()
  shop.cart = items
  shop.cartCount = items.filter(isOnSale).length
}

/** Loads the whole cart, in the server's order. */
async function fetchCart(quiet: boolean): Promise<CartItemWithShop[]> {
  const lines: CartItemWithShop[] = []
  for (let page = 1, seen = 0, total = 1; seen < total; page++) {
    const { data } = await cartList(page, PAGE_SIZE, quiet)
    const found = data.data.flatMap(([shop, own]) => own.map(line => ({ ...line, shop })))
    lines.push(...found.filter(one => lines.every(({ cartId }) => cartId !== one.cartId)))
    // Some servers don't return a total: then a page that isn't full is the last one.
    total = data.total || (found.length < PAGE_SIZE ? 0 : Infinity)
    seen = found.length ? page * PAGE_SIZE : Infinity
  }
  return lines
}

const latestCart = applyLatestOnly(storeItems)
export const loadCart = (quiet = false): Promise<void> => latestCart.track(fetchCart(quiet))

/** Stores the changed cart. A response that was requested before the change would undo it, so the cart is loaded again. */
function applyChange(lines: CartItemWithShop[]): void {
  storeItems(lines)
  if (latestCart.invalidate())
    loadCart(true).catch(() => {})
}

export async function changeCartQuantity({ cartId, skuId, valueId }: CartItemWithShop, quantity: number): Promise<void> {
  try {
    await cartUpdateItem({ cartId, skuId, valueId, quantity })
  }
  catch (error) {
    // The change may have worked all the same, or another device may have removed the item.
    loadCart(true).catch(() => {})
    throw error
  }
  applyChange(useShop().cart.map(one => one.cartId === cartId ? { ...one, quantity } : one))
}

export async function removeCartItems(cartIds: number[]): Promise<void> {
  await cartRemoveItem(cartIds)
  applyChange(useShop().cart.filter(({ cartId }) => !cartIds.includes(cartId)))
}

/** Groups the items of the cart by shop, in their order. */
export function groupByShop(lines: readonly CartItemWithShop[]): CartItemWithShop[][] {
  const groups = new Map<string, CartItemWithShop[]>()
  for (const line of lines)
    groups.set(line.shop, [...groups.get(line.shop) ?? [], line])
  return [...groups.values()]
}

/** Updates the cart's badge; a failure leaves it unchanged. */
export async function cartGetCount(): Promise<void> {
  const { data } = await askCount()
  useShop().cartCount = data
}
