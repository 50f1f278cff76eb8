import type { Ref, ShallowRef } from 'vue'
import { onBeforeUnmount, onMounted, onScopeDispose, shallowRef } from 'vue'

/** How far beyond the viewport rows are rendered, so that fast scrolling shows no gaps */
const MARGIN_PX = 480
/** The visible range is rounded to multiples of this, so that slow scrolling causes few updates. */
const STEP_PX = 144
/** The rendered range grows beyond the viewport by only this much per frame, so that slow processors can keep up. */
const GROWTH_PX = 288

/** In px: the part of a scroller's content to render (`from`, `to`), and the part in the viewport (`top`, `end`) */
export interface VisibleRange {
  from: number
  to: number
  top: number
  end: number
}

/** Calls `onScroll` each time the scroller is scrolled, while the calling component is mounted. */
export function useScrollListener(scroller: Ref<HTMLElement | null>, onScroll: () => void): void {
  onMounted(() => scroller.value!.addEventListener('scroll', onScroll, { passive: true }))
  onBeforeUnmount(() => scroller.value?.removeEventListener('scroll', onScroll))
}

/**
 * Returns which part of a scroller's content to render, in px: first what is in the viewport, then more with each
 * frame.
 */
export function useVisiblePixelRange(scroller: Ref<HTMLElement | null>): ShallowRef<VisibleRange> {
  const visibleRange = shallowRef<VisibleRange>({ from: 0, to: 0, top: 0, end: 0 })
  let frame = 0

  function update() {
    frame = 0
    const { scrollTop, clientHeight } = scroller.value!
    const top = Math.floor(scrollTop / STEP_PX) * STEP_PX
    const end = Math.ceil((scrollTop + clientHeight) / STEP_PX) * STEP_PX
    const { from, to } = visibleRange.value
    const grown = from > end || to < top ? { from: top, to: end } : { from: from - GROWTH_PX, to: to + GROWTH_PX }
    const now = {
      from: Math.max(top - MARGIN_PX, Math.min(top, grown.from)),
      to: Math.min(end + MARGIN_PX, Math.max(end, grown.to)),
      top,
      end,
    }
    if (now.from === from && now.to === to && top === visibleRange.value.top)
      return
    visibleRange.value = now
    scheduleUpdate()
  }

  function scheduleUpdate() {
    frame ||= requestAnimationFrame(update)
  }

  const resizes = new ResizeObserver(scheduleUpdate)
  onMounted(() => {
    update()
    resizes.observe(scroller.value!)
  })
  useScrollListener(scroller, scheduleUpdate)
  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    resizes.disconnect()
  })
  return visibleRange
}

/** Returns an element's height, rounded to whole pixels so that lines stay sharp in every row. */
export function useElementHeight(element: Ref<HTMLElement | null>): ShallowRef<number> {
  const height = shallowRef(0)
  // Keeps the last height of a hidden element, which measures 0: the list would collapse and lose its scroll position.
  const measure = () => height.value = Math.round(element.value!.getBoundingClientRect().height) || height.value
  const resizes = new ResizeObserver(measure)
  onMounted(() => {
    measure()
    resizes.observe(element.value!)
  })
  onScopeDispose(() => resizes.disconnect())
  return height
}
