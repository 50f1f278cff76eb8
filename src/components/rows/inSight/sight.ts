import type { Ref, ShallowRef } from 'vue'
import { onBeforeUnmount, onMounted, onScopeDispose, shallowRef } from 'vue'

/** How far beyond the screen rows stand ready for a fast finger */
const AROUND_PX = 480
/** The window moves in steps, so that slow scrolling draws little. */
const STEP_PX = 144
/** Beyond the screen so much is added a frame: a slow processor has time for no more. */
const GROWTH_PX = 288

/** The stretch of a scroller's content whose rows are drawn, and what of it the screen shows */
export interface Sight {
  from: number
  to: number
  top: number
  end: number
}

/** Tells of each move of a scroller, which may outlive the component that asks. */
export function whenScrolled(scroller: Ref<HTMLElement | null>, moved: () => void): void {
  onMounted(() => scroller.value!.addEventListener('scroll', moved, { passive: true }))
  onBeforeUnmount(() => scroller.value?.removeEventListener('scroll', moved))
}

/** Follows what the user sees: the screen at once, what lies around it in the frames that follow. */
export function useSight(scroller: Ref<HTMLElement | null>): ShallowRef<Sight> {
  const sight = shallowRef<Sight>({ from: 0, to: 0, top: 0, end: 0 })
  let frame = 0

  function look() {
    frame = 0
    const { scrollTop, clientHeight } = scroller.value!
    const top = Math.floor(scrollTop / STEP_PX) * STEP_PX
    const end = Math.ceil((scrollTop + clientHeight) / STEP_PX) * STEP_PX
    const { from, to } = sight.value
    const grown = from > end || to < top ? { from: top, to: end } : { from: from - GROWTH_PX, to: to + GROWTH_PX }
    const now = {
      from: Math.max(top - AROUND_PX, Math.min(top, grown.from)),
      to: Math.min(end + AROUND_PX, Math.max(end, grown.to)),
      top,
      end,
    }
    if (now.from === from && now.to === to && top === sight.value.top)
      return
    sight.value = now
    soon()
  }

  function soon() {
    frame ||= requestAnimationFrame(look)
  }

  const resizes = new ResizeObserver(soon)
  onMounted(() => {
    look()
    resizes.observe(scroller.value!)
  })
  whenScrolled(scroller, soon)
  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    resizes.disconnect()
  })
  return sight
}

/** The height that the style sheet gives an element, in whole pixels, so that lines stay sharp wherever a row stands. */
export function useHeight(element: Ref<HTMLElement | null>): ShallowRef<number> {
  const height = shallowRef(0)
  // A hidden element measures 0: the list would collapse and lose its scroll position.
  const measure = () => height.value = Math.round(element.value!.getBoundingClientRect().height) || height.value
  const resizes = new ResizeObserver(measure)
  onMounted(() => {
    measure()
    resizes.observe(element.value!)
  })
  onScopeDispose(() => resizes.disconnect())
  return height
}
