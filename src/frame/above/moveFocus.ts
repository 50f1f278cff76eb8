import type { Ref } from 'vue'
import { nextTick, watch } from 'vue'

/** Moves the focus into an element that covers the page, and back when it closes. */
export function moveFocusWhileOpen(isOpen: () => boolean, element: Readonly<Ref<HTMLElement | null>>): void {
  let previous: Element | null = null
  watch(isOpen, async (now) => {
    if (now)
      previous = document.activeElement
    await nextTick()
    if (now)
      element.value?.focus({ preventScroll: true })
    else if (previous instanceof HTMLElement)
      previous.focus({ preventScroll: true })
  }, { immediate: true })
}
