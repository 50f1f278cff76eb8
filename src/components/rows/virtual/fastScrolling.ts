import type { InjectionKey, Ref } from 'vue'
import { computed, inject, onScopeDispose, provide, ref } from 'vue'

/** If the position hasn't changed for this long, scrolling has ended. */
const SCROLL_END_MS = 100

const fastScrollingKey: InjectionKey<Ref<boolean>> = Symbol('flight')

/**
 * Tells the rows of a list whether it's scrolling faster than `fast` px per ms, so that they don't load pictures then.
 * Call the returned function with each new scroll position; `isJump`: the list has jumped there.
 */
export function provideFastScrollState(fast: number): (top: number, isJump?: boolean) => void {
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

/** URLs of pictures that were displayed before: they are in the browser's cache and needn't be delayed. */
const loadedUrls = new Set<string>()

/**
 * Tells whether a picture must wait because its list scrolls fast: hundreds of requests would slow the list down. Call
 * `markLoaded` when the picture is loaded.
 */
export function useFastScrollPictureDelay(address: () => string) {
  const isFast = inject(fastScrollingKey, undefined)
  const isDelayed = computed(() => !!isFast?.value && !loadedUrls.has(address()))
  return { isDelayed, markLoaded: () => void loadedUrls.add(address()) }
}
