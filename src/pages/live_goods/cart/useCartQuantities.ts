import type { CartItemWithShop } from '@/wire/shop'
import { reactive } from 'vue'
import { changeCartQuantity } from '@/features/shop/cart'
import { showFailure } from '@/frame/submit'

/**
 * Quantities of cart items. Quick taps change the displayed quantity at once, and only the latest one is sent to the
 * shop.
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
      showFailure(error)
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
     * Waits until all quantities are saved. Returns false if saving failed: the buyer must not order a wrong quantity.
     */
    waitUntilSaved: async () => (await Promise.all(saving.values())).every(Boolean),
  }
}
