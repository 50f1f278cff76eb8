import type { InCart } from '@/wire/shop'
import { reactive } from 'vue'
import { changeQuantity } from '@/features/shop/cart'
import { tellFailure } from '@/frame/submit'

/** Quick taps are counted as they come; the shop is told the last number. */
export function useCounts() {
  const wanted = reactive(new Map<number, number>())
  const running = new Map<number, Promise<void>>()

  async function tell(line: InCart): Promise<void> {
    const { cartId } = line
    try {
      for (let told: number | undefined; told !== wanted.get(cartId);) {
        told = wanted.get(cartId)!
        await changeQuantity(line, told)
      }
    }
    catch (error) {
      tellFailure(error)
    }
    finally {
      wanted.delete(cartId)
      running.delete(cartId)
    }
  }

  return {
    countOf: ({ cartId, quantity }: InCart) => wanted.get(cartId) ?? quantity,
    recount(line: InCart, count: number) {
      wanted.set(line.cartId, count)
      if (!running.has(line.cartId))
        running.set(line.cartId, tell(line))
    },
    /** Resolves when the shop knows every number. */
    settled: () => Promise.all(running.values()),
  }
}
