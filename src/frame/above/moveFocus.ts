import type { Ref } from 'vue'
import { nextTick, watch } from 'vue'

/**
 * While an element such as a dialog covers the page, moves the keyboard focus into it; afterwards back to where it was.
 * `getOpen` returns what the element shows, or something falsy while it's closed.
 */
export function moveFocusWhileOpen(getOpen: () => unknown, element: Readonly<Ref<HTMLElement | null>>): void {
  let previous: Element | null = null
  watch(getOpen, async (now, before) => {
    if (now && !before)
      previous = document.activeElement
    await nextTick()
    if (now)
      element.value?.focus({ preventScroll: true })
    else if (previous instanceof HTMLElement)
      previous.focus({ preventScroll: true })
  }, { immediate: true })
}
