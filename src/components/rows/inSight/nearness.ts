import type { Ref } from 'vue'
import { computed, onMounted, onUnmounted, ref } from 'vue'

/** Where something stands from the reader's view */
export type Side = 'above' | 'here' | 'below'

/** How far around the screen is near, in screens */
const NEAR = 2

function sideOf({ boundingClientRect: { top, bottom }, rootBounds }: IntersectionObserverEntry): Side {
  const from = rootBounds!.top + rootBounds!.height * NEAR / (1 + 2 * NEAR)
  const to = from + rootBounds!.height / (1 + 2 * NEAR)
  return bottom < from ? 'above' : top > to ? 'below' : 'here'
}

/**
 * Whether a stretch of a long list is near the screen, and on which side it came near. `room` holds its place while
 * nothing of it is drawn: its last height, as a style. With a guess of that height it isn't drawn before it comes near.
 */
export function useNearness(part: Readonly<Ref<HTMLElement | null>>, guess = 0) {
  const near = ref(!guess)
  const side = ref<Side>('here')
  const height = ref(guess)
  let observer: IntersectionObserver | undefined

  onMounted(() => {
    observer = new IntersectionObserver((entries) => {
      const entry = entries.at(-1)!
      if (!entry.isIntersecting && near.value)
        height.value = entry.boundingClientRect.height
      if (entry.isIntersecting && !near.value)
        side.value = sideOf(entry)
      near.value = entry.isIntersecting
    }, { root: part.value!.closest('[data-scroller]'), rootMargin: `${NEAR * 100}% 0px` })
    observer.observe(part.value!)
  })
  onUnmounted(() => observer?.disconnect())

  return { near, side, height, room: computed(() => near.value ? undefined : { height: `${height.value}px` }) }
}
