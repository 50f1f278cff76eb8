import type { CartItemWithShop } from '@/wire/shop'
import { reactive } from 'vue'
import { changeCartQuantity } from '@/features/shop/cart'
import { ensureErrorShown } from '@/frame/submit'

/**
 * The quantities of cart items. A tap changes the displayed quantity at once. While it is being saved, further taps
 * only send the latest quantity.
 */
export function useCartQuantities() {
  const selected = reactive(new Map<number, number>())
  const saving = new Map<number, Promise<boolean>>()

  async function saveQuantity(line: CartItemWithShop): Promise<boolean> {
    const { cartId } = line
    try {
      for (let sent: number | undefined; sent !== selected.get(cartId);) {
        sent = selected.get(cartId)!
        await changeCartQuantity(line, sent)
      }
      return true
    }
    catch (error) {
      ensureErrorShown(error)
      return false
    }
    finally {
      selected.delete(cartId)
      saving.delete(cartId)
    }
  }

  return {
    quantityOf: ({ cartId, quantity }: CartItemWithShop) => selected.get(cartId) ?? quantity,
    setQuantity(line: CartItemWithShop, count: number) {
      selected.set(line.cartId, count)
      if (!saving.has(line.cartId))
        saving.set(line.cartId, saveQuantity(line))
    },
    /**
     * Waits until all changed quantities are saved. Returns false if that failed for one: the buyer must not order a
     * wrong quantity.
     */
    waitUntilSaved: async () => (await Promise.all(saving.values())).every(Boolean),
  }
}
