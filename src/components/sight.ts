import type { Ref, ShallowRef } from 'vue'
import { onMounted, onScopeDispose, shallowRef } from 'vue'

/** How far beyond the screen rows stand ready for a fast finger */
const AROUND_PX = 480
/** The window moves in steps, so that most scrolling draws nothing. */
const STEP_PX = 240

/** The stretch of a scroller's content whose rows are drawn */
export interface Sight {
  from: number
  to: number
}

export function useSight(scroller: Ref<HTMLElement | null>): ShallowRef<Sight> {
  const sight = shallowRef<Sight>({ from: 0, to: 0 })

  function look() {
    const { scrollTop, clientHeight } = scroller.value!
    const from = Math.floor((scrollTop - AROUND_PX) / STEP_PX) * STEP_PX
    const to = Math.ceil((scrollTop + clientHeight + AROUND_PX) / STEP_PX) * STEP_PX
    if (from !== sight.value.from || to !== sight.value.to)
      sight.value = { from, to }
  }

  const resizes = new ResizeObserver(look)
  onMounted(() => {
    look()
    scroller.value!.addEventListener('scroll', look, { passive: true })
    resizes.observe(scroller.value!)
  })
  onScopeDispose(() => resizes.disconnect())
  return sight
}

/** The height that the style sheet gives an element, in whole pixels, so that lines stay sharp wherever a row stands. */
export function useHeight(element: Ref<HTMLElement | null>): ShallowRef<number> {
  const height = shallowRef(0)
  const measure = () => height.value = Math.round(element.value!.getBoundingClientRect().height)
  const resizes = new ResizeObserver(measure)
  onMounted(() => {
    measure()
    resizes.observe(element.value!)
  })
  onScopeDispose(() => resizes.disconnect())
  return height
}
