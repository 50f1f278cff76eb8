import type { Ref } from 'vue'
import { onScopeDispose, reactive, watch } from 'vue'

/** A pull so far, or so fast, closes the sheet. */
const FAR_PX = 90
const FAST_PX_MS = 0.5
const MEANT_PX = 20

/** Whether something between the finger and the sheet uses the pull itself: it still scrolls up, or is refreshed. */
function isUsedInside(from: Element, sheet: Element): boolean {
  for (let element: Element | null = from; element && element !== sheet; element = element.parentElement) {
    if (element.scrollTop > 0 || element.matches('.pulled'))
      return true
  }
  return sheet.scrollTop > 0
}

/** A sheet follows the finger down. Answers how far it hangs, in px, and whether the finger holds it. */
export function usePullDown(sheet: Readonly<Ref<HTMLElement | null>>, close: () => void, closes: () => boolean) {
  const pull = reactive({ by: 0, held: false })
  let start: { y: number, time: number } | undefined

  function touch(event: TouchEvent) {
    // One that is moving away follows nobody any more.
    const free = sheet.value && closes() && event.touches.length === 1 && !isUsedInside(event.target as Element, sheet.value)
    start = free ? { y: event.touches[0].clientY, time: event.timeStamp } : undefined
  }

  function move(event: TouchEvent) {
    if (!start)
      return
    const distance = event.touches[0].clientY - start.y
    // The first way decides: up scrolls.
    if (distance < 0 && !pull.held) {
      start = undefined
      return
    }
    event.preventDefault()
    pull.held = true
    pull.by = Math.max(0, distance)
  }

  function letGo(event: TouchEvent) {
    const fast = !!start && pull.by / (event.timeStamp - start.time) > FAST_PX_MS
    const gone = pull.by > FAR_PX || (pull.by > MEANT_PX && fast)
    start = undefined
    pull.held = false
    // Also of a sheet that closes: the user may be asked first, and keep it.
    pull.by = 0
    if (gone)
      close()
  }

  onScopeDispose(watch(sheet, (element) => {
    pull.by = 0
    element?.addEventListener('touchstart', touch, { passive: true })
    element?.addEventListener('touchmove', move, { passive: false })
    element?.addEventListener('touchend', letGo)
    element?.addEventListener('touchcancel', letGo)
  }, { flush: 'post' }))
  return pull
}
