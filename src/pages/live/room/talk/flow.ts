import type { ShallowRef } from 'vue'
import { onScopeDispose, shallowRef, watch } from 'vue'

const STEP_MS = 100
/** A new batch comes about once a second and is in by then. */
const STEPS = 8
/** So few come at once. */
const FEW = 5

/**
 * Lines that arrive in batches, the newest first, let in a few at a time: a busy chat flows instead of jumping, and no
 * frame has much to draw.
 */
export function useFlow<Line>(lines: () => readonly Line[]): Readonly<ShallowRef<readonly Line[]>> {
  const shown = shallowRef(lines())
  let timer: ReturnType<typeof setInterval> | undefined

  watch(lines, (now) => {
    clearInterval(timer)
    const known = now.indexOf(shown.value[0])
    // Where more have come than a list holds, the former lines stay until the new ones are in.
    const former = known < 0 ? shown.value : []
    let waiting = known < 0 ? now.length : known
    const step = Math.max(FEW, Math.ceil(waiting / STEPS))
    function letIn(): void {
      waiting = Math.max(0, waiting - step)
      shown.value = [...now.slice(waiting), ...former].slice(0, now.length)
      if (!waiting)
        clearInterval(timer)
    }
    timer = setInterval(letIn, STEP_MS)
    letIn()
  })
  onScopeDispose(() => clearInterval(timer))
  return shown
}
