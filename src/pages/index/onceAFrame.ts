import type { ShallowRef } from 'vue'
import { onScopeDispose, shallowRef, watch } from 'vue'

/** Follows a value that may change many times a frame, and takes over the newest once a frame. */
export function onceAFrame<T>(source: () => T): Readonly<ShallowRef<T>> {
  const shown = shallowRef(source())
  let frame = 0

  function take() {
    frame = 0
    shown.value = source()
  }

  watch(source, () => frame ||= requestAnimationFrame(take), { flush: 'sync' })
  onScopeDispose(() => cancelAnimationFrame(frame))
  return shown
}
