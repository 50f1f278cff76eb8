import { watch } from 'vue'

/** A tap at most this long after a sheet or menu has opened is the second half of a double tap and doesn't close it. */
const DOUBLE_TAP_MS = 300

/**
 * Creates the tap handler for the area around a sheet or menu, which closes it. Ignores the second half of the double
 * tap that opened it.
 */
export function createBackdropTapHandler(isOpen: () => boolean, close: () => void): () => void {
  let openedAt = 0
  watch(isOpen, open => open && (openedAt = performance.now()), { immediate: true, flush: 'sync' })
  return () => {
    if (performance.now() - openedAt > DOUBLE_TAP_MS)
      close()
  }
}
