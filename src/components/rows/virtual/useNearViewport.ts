import type { Ref } from 'vue'
import { computed, onMounted, onUnmounted, ref } from 'vue'

/** Where an element is in relation to the viewport */
export type ViewportSide = 'above' | 'here' | 'below'

/** Elements closer to the viewport than this count as near, in screen heights. */
const MARGIN_SCREENS = 2

function viewportSideOf({ boundingClientRect: { top, bottom }, rootBounds }: IntersectionObserverEntry): ViewportSide {
  const from = rootBounds!.top + rootBounds!.height * MARGIN_SCREENS / (1 + 2 * MARGIN_SCREENS)
  const to = from + rootBounds!.height / (1 + 2 * MARGIN_SCREENS)
  return bottom < from ? 'above' : top > to ? 'below' : 'here'
}

/**
 * Tells whether a part of a long list is near the viewport, and on which side of the viewport it was when it came near.
 * `placeholderStyle` keeps the part's last height while it isn't rendered. With `estimatedHeight`, the part isn't
 * rendered before it first comes near.
 */
export function useNearViewport(part: Readonly<Ref<HTMLElement | null>>, estimatedHeight = 0) {
  const near = ref(!estimatedHeight)
  const side = ref<ViewportSide>('here')
  const height = ref(estimatedHeight)
  let observer: IntersectionObserver | undefined

  onMounted(() => {
    observer = new IntersectionObserver((entries) => {
      const entry = entries.at(-1)!
      if (!entry.isIntersecting && near.value)
        height.value = entry.boundingClientRect.height
      if (entry.isIntersecting && !near.value)
        side.value = viewportSideOf(entry)
      near.value = entry.isIntersecting
    }, { root: part.value!.closest('[data-scroller]'), rootMargin: `${MARGIN_SCREENS * 100}% 0px` })
    observer.observe(part.value!)
  })
  onUnmounted(() => observer?.disconnect())

  return { near, side, height, placeholderStyle: computed(() => near.value ? undefined : { height: `${height.value}px` }) }
}
