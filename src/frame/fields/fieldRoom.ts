import { ref, watch } from 'vue'
import { keyboardHeight } from '@/platform/keyboard'
import { topPage } from '../stack/stack'

/** What stays free between a field and the keyboard */
const GAP_PX = 24

/** How far the page on top has moved up, in px, for the field in use to be seen above the keyboard */
export const raised = ref(0)

/** Pages that make room for the keyboard by themselves, with a movement of their own */
const MOVES_ITSELF = '[data-moves-itself]'

function hiddenPart(): number {
  const field = document.activeElement
  const page = field?.closest('[data-page]')
  if (!keyboardHeight.value || !page || !field!.matches('input, textarea, [contenteditable]') || field!.closest(MOVES_ITSELF))
    return 0
  // Measured from the page's own top, since the field moves together with the page.
  const end = field!.getBoundingClientRect().bottom - page.getBoundingClientRect().top
  const room = page.clientHeight - keyboardHeight.value
  return end > room ? Math.min(end + GAP_PX - room, keyboardHeight.value) : 0
}

const raise = () => raised.value = topPage()?.route.keyboardResize ? 0 : Math.round(hiddenPart())

export function followField(): void {
  watch(keyboardHeight, raise, { flush: 'post' })
  document.addEventListener('focusin', raise)
}
