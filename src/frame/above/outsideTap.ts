import { watch } from 'vue'

/** A tap this soon after opening is the second half of a double tap. */
const DOUBLE_TAP_MS = 300

/**
 * Returns a handler that closes a sheet or menu when tapped outside. Ignores the second half of the double tap that
 * opened it.
 */
export function useOutsideTap(isOpen: () => boolean, close: () => void): () => void {
  let openedAt = 0
  watch(isOpen, open => open && (openedAt = performance.now()), { immediate: true, flush: 'sync' })
  return () => {
    if (performance.now() - openedAt > DOUBLE_TAP_MS)
      close()
  }
}
