import type { InCart } from '@/wire/shop'
import { reactive } from 'vue'
import { changeQuantity } from '@/features/shop/cart'
import { tellFailure } from '@/frame/submit'

/** Quick taps are counted as they come; the shop is told the last number. */
export function useCounts() {
  const wanted = reactive(new Map<number, number>())
  const running = new Map<number, Promise<boolean>>()

  async function tell(line: InCart): Promise<boolean> {
    const { cartId } = line
    try {
      for (let told: number | undefined; told !== wanted.get(cartId);) {
        told = wanted.get(cartId)!
        await changeQuantity(line, told)
      }
      return true
    }
    catch (error) {
      tellFailure(error)
      return false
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
    /** Answers whether the shop knows every number: nobody buys fewer than he has chosen without a word. */
    settled: async () => (await Promise.all(running.values())).every(Boolean),
  }
}
