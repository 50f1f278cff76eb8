import type { Ref } from 'vue'
import { onScopeDispose, reactive, watch } from 'vue'

/** The sheet closes if it's pulled further than this, or faster than `CLOSE_SPEED` (px per ms). */
const CLOSE_DISTANCE_PX = 90
const CLOSE_SPEED = 0.5
const MIN_DISTANCE_PX = 20

/**
 * Whether the content under the finger needs the movement itself: it's scrolled down, or can be refreshed by pulling.
 */
function isPullUsedByContent(from: Element, sheet: Element): boolean {
  for (let element: Element | null = from; element && element !== sheet; element = element.parentElement) {
    if (element.scrollTop > 0 || element.matches('.pulled'))
      return true
  }
  return sheet.scrollTop > 0
}

/**
 * Lets the user pull a sheet down to close it. Returns how far it's pulled in px, and whether the finger is holding it.
 */
export function usePullDownToClose(sheet: Readonly<Ref<HTMLElement | null>>, close: () => void, canClose: () => boolean) {
  const pull = reactive({ by: 0, held: false })
  let start: { y: number, time: number } | undefined

  function onTouchStart(event: TouchEvent) {
    // Ignores touches while the sheet is closing.
    const free = sheet.value && canClose() && event.touches.length === 1 && !isPullUsedByContent(event.target as Element, sheet.value)
    start = free ? { y: event.touches[0].clientY, time: event.timeStamp } : undefined
  }

  function onTouchMove(event: TouchEvent) {
    if (!start)
      return
    const distance = event.touches[0].clientY - start.y
    // The first movement decides: if it goes up, it scrolls the content instead.
    if (distance < 0 && !pull.held) {
      start = undefined
      return
    }
    event.preventDefault()
    pull.held = true
    pull.by = Math.max(0, distance)
  }

  function onTouchEnd(event: TouchEvent) {
    const fast = !!start && pull.by / (event.timeStamp - start.time) > CLOSE_SPEED
    const shouldClose = pull.by > CLOSE_DISTANCE_PX || (pull.by > MIN_DISTANCE_PX && fast)
    start = undefined
    pull.held = false
    // Moves the sheet back even if it should close: the page may first ask the user, and then stay open.
    pull.by = 0
    if (shouldClose)
      close()
  }

  onScopeDispose(watch(sheet, (element) => {
    pull.by = 0
    element?.addEventListener('touchstart', onTouchStart, { passive: true })
    element?.addEventListener('touchmove', onTouchMove, { passive: false })
    element?.addEventListener('touchend', onTouchEnd)
    element?.addEventListener('touchcancel', onTouchEnd)
  }, { flush: 'post' }))
  return pull
}
