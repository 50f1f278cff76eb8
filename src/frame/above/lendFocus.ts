import type { Ref } from 'vue'
import { nextTick, watch } from 'vue'

/** Whatever lies above a page has the focus while it is shown; then the focus goes back to where it was. */
export function lendFocus(shown: () => boolean, above: Readonly<Ref<HTMLElement | null>>): void {
  let before: Element | null = null
  watch(shown, async (now) => {
    if (now)
      before = document.activeElement
    await nextTick()
    if (now)
      above.value?.focus({ preventScroll: true })
    else if (before instanceof HTMLElement)
      before.focus({ preventScroll: true })
  }, { immediate: true })
}
