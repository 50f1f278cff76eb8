import type { InCart } from '@/wire/shop'
import { cartGetCount as askCount, cartList, cartRemoveItem, cartUpdateItem } from '@/api/shop/cart'
import { newest } from '@/common/flow/newest'
import { useShop } from '@/store/shop'

const PAGE = 50
const ON_SALE = 1

export const isOnSale = ({ status }: Pick<InCart, 'status'>): boolean => status === ON_SALE

function keepLines(lines: InCart[]): void {
  const shop = useShop()
  shop.cart = lines
  shop.cartCount = lines.filter(isOnSale).length
}

/** Shops and their lines keep the server's order. */
async function readCart(quiet: boolean): Promise<InCart[]> {
  const lines: InCart[] = []
  for (let page = 1, seen = 0, total = 1; seen < total; page++) {
    const { data } = await cartList(page, PAGE, quiet)
    const found = data.data.flatMap(([shop, own]) => own.map(line => ({ ...line, shop })))
    lines.push(...found.filter(one => lines.every(({ cartId }) => cartId !== one.cartId)))
    // Some servers don't count: a page that isn't full is the last one.
    total = data.total || (found.length < PAGE ? 0 : Infinity)
    seen = found.length ? page * PAGE : Infinity
  }
  return lines
}

const answers = newest(keepLines)
/** The whole cart, as the server has it */
export const loadCart = (quiet = false): Promise<void> => answers.from(readCart(quiet))

/** What was asked before a change would undo it on the screen. */
function changed(lines: InCart[]): void {
  keepLines(lines)
  if (answers.outdate())
    loadCart(true).catch(() => {})
}

export async function changeQuantity({ cartId, skuId, valueId }: InCart, quantity: number): Promise<void> {
  try {
    await cartUpdateItem({ cartId, skuId, valueId, quantity })
  }
  catch (error) {
    // The shop may have taken it all the same, or another phone have put the line out.
    loadCart(true).catch(() => {})
    throw error
  }
  changed(useShop().cart.map(one => one.cartId === cartId ? { ...one, quantity } : one))
}

export async function removeLines(cartIds: number[]): Promise<void> {
  await cartRemoveItem(cartIds)
  changed(useShop().cart.filter(({ cartId }) => !cartIds.includes(cartId)))
}

/** The lines of each shop, which keep their order */
export function byShop(lines: readonly InCart[]): InCart[][] {
  const groups = new Map<string, InCart[]>()
  for (const line of lines)
    groups.set(line.shop, [...groups.get(line.shop) ?? [], line])
  return [...groups.values()]
}

/** The badge of the cart; a failure leaves it as it was. */
export async function cartGetCount(): Promise<void> {
  const { data } = await askCount()
  useShop().cartCount = data
}
