import { watch } from 'vue'

/** So soon a second tap belongs to the first one. */
const DOUBLE_TAP_MS = 300

/** Closes what is open by a tap beside it. The second half of a double tap is none: it was meant for what has opened it. */
export function useTapBeside(isOpen: () => boolean, close: () => void): () => void {
  let openedAt = 0
  watch(isOpen, open => open && (openedAt = performance.now()), { immediate: true, flush: 'sync' })
  return () => {
    if (performance.now() - openedAt > DOUBLE_TAP_MS)
      close()
  }
}
