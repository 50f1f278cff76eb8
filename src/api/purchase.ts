import { uniqueName } from '@/common/ids'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

interface Begun {
  number: string
  at: number
}

declare module '@/store/cache' {
  interface Stored {
    /** Purchases of a user that the server hasn't granted yet */
    [purchases: `${number}_purchases`]: Record<string, Begun>
  }
}

/** Who buys the same a day later wants it once more. */
const SAME_FOR_MS = 24 * 3600_000

const keyOf = () => `${useUser().user?.id ?? 0}_purchases` as const

/** What came of them is known by another way: who buys the same now wants it once more. */
export function forgetPurchases(beginning: string): void {
  const others = Object.entries(getItem(keyOf()) ?? {}).filter(([what]) => !what.startsWith(beginning))
  setItem(keyOf(), Object.fromEntries(others))
}

/**
 * The number of a purchase. `what` names all that tells it from another one: "coupon 5". It stays the same until the
 * server has said yes, through a new opening of the page and of the app, so that nothing is paid for twice.
 */
export function purchaseOf(what: string) {
  const key = keyOf()
  const begun = () => Object.fromEntries(Object.entries(getItem(key) ?? {}).filter(([, { at }]) => Math.abs(Date.now() - at) < SAME_FOR_MS))
  const all = begun()
  const own = all[what] ?? { number: uniqueName(), at: Date.now() }
  setItem(key, { ...all, [what]: own })
  return {
    number: own.number,
    done() {
      const { [what]: _, ...others } = begun()
      setItem(key, others)
    },
  }
}
