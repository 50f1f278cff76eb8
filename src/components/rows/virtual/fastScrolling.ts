import type { InjectionKey, Ref } from 'vue'
import { computed, inject, onScopeDispose, provide, ref } from 'vue'

/** After this time without movement, scrolling has ended. */
const SCROLL_END_MS = 100

const fastScrollingKey: InjectionKey<Ref<boolean>> = Symbol('flight')

/**
 * Tells the rows of a list whether it's scrolling faster than `fast` px per ms, too fast to look at them. Call the
 * returned function with each new scroll position; `isJump`: the list has jumped there.
 */
export function provideFastScrolling(fast: number): (top: number, isJump?: boolean) => void {
  const isFast = ref(false)
  let last = { top: 0, at: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined
  provide(fastScrollingKey, isFast)
  onScopeDispose(() => clearTimeout(timer))
  return (top, isJump = false) => {
    if (top === last.top)
      return
    const at = performance.now()
    isFast.value = !isJump && Math.abs(top - last.top) > fast * (at - last.at)
    last = { top, at }
    clearTimeout(timer)
    timer = setTimeout(() => isFast.value = false, SCROLL_END_MS)
  }
}

/** Pictures displayed before are in the browser's cache. */
const loadedUrls = new Set<string>()

/** Delays loading a picture while its list scrolls fast, because hundreds of requests would slow the list down. */
export function useDelayedPicture(address: () => string) {
  const flies = inject(fastScrollingKey, undefined)
  const waits = computed(() => !!flies?.value && !loadedUrls.has(address()))
  return { waits, came: () => void loadedUrls.add(address()) }
}
