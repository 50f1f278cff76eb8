import type { InjectionKey, Ref } from 'vue'
import { computed, inject, onScopeDispose, provide, ref } from 'vue'

/** A list that moved within this time still does. */
const REST_MS = 100

const flightKey: InjectionKey<Ref<boolean>> = Symbol('flight')

/**
 * Tells the rows of a list whether it flies by: faster than `fast` px a ms, at which nobody can look at them. To be called
 * with the place of the list whenever it moves; one that leaps to another place has arrived.
 */
export function provideFlight(fast: number): (top: number, leaps?: boolean) => void {
  const flies = ref(false)
  let last = { top: 0, at: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined
  provide(flightKey, flies)
  onScopeDispose(() => clearTimeout(timer))
  return (top, leaps = false) => {
    if (top === last.top)
      return
    const at = performance.now()
    flies.value = !leaps && Math.abs(top - last.top) > fast * (at - last.at)
    last = { top, at }
    clearTimeout(timer)
    timer = setTimeout(() => flies.value = false, REST_MS)
  }
}

/** What has been shown once is at hand. */
const shown = new Set<string>()

/** A picture that flies by isn't fetched before its list slows down: hundreds of them would hold it up. */
export function usePassingPicture(address: () => string) {
  const flies = inject(flightKey, undefined)
  const waits = computed(() => !!flies?.value && !shown.has(address()))
  return { waits, came: () => void shown.add(address()) }
}
