import type { ShallowRef } from 'vue'
import { onScopeDispose, shallowRef, watch } from 'vue'

const STEP_MS = 100
/**
 * A batch of new messages is displayed in at most this many steps: it is complete before the next one arrives, about a
 * second later.
 */
const STEPS = 8
/** At least this many messages are added in one step. */
const MIN_STEP_SIZE = 5

/**
 * Displays a batch of new messages in small steps, so that a busy chat scrolls smoothly. Both `lines` and the returned
 * list begin with the newest message.
 */
export function useGradualLines<Line>(lines: () => readonly Line[]): Readonly<ShallowRef<readonly Line[]>> {
  const displayed = shallowRef(lines())
  let timer: ReturnType<typeof setInterval> | undefined

  watch(lines, (now) => {
    clearInterval(timer)
    const newCount = now.indexOf(displayed.value[0])
    // If all messages are new, the previous ones stay until the new ones have replaced them. Otherwise the chat would
    // be almost empty for a moment.
    const previousLines = newCount < 0 ? displayed.value : []
    let remaining = newCount < 0 ? now.length : newCount
    const step = Math.max(MIN_STEP_SIZE, Math.ceil(remaining / STEPS))
    function displayNext(): void {
      remaining = Math.max(0, remaining - step)
      displayed.value = [...now.slice(remaining), ...previousLines].slice(0, now.length)
      if (!remaining)
        clearInterval(timer)
    }
    timer = setInterval(displayNext, STEP_MS)
    displayNext()
  })
  onScopeDispose(() => clearInterval(timer))
  return displayed
}
