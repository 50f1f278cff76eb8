import { nextTick, ref, watch } from 'vue'
import { keyboardHeight } from '@/platform/keyboard'
import { topPage } from '../stack/stack'

/** What stays free between a field and the keyboard */
const GAP_PX = 24

/** How far the page on top has moved up, in px, for the field in use to be seen above the keyboard */
export const raised = ref(0)

/** Pages that make room for the keyboard by themselves, with a movement of their own */
const MOVES_ITSELF = '[data-moves-itself]'
const FIELDS = 'input, textarea, [contenteditable]'

function hiddenPart(): number {
  const field = document.activeElement
  const page = field?.closest('[data-page]')
  if (!keyboardHeight.value || !page || !field!.matches(FIELDS) || field!.closest(MOVES_ITSELF))
    return 0
  // Measured from the page's own top, since the field moves together with the page.
  const end = field!.getBoundingClientRect().bottom - page.getBoundingClientRect().top
  const room = page.clientHeight - keyboardHeight.value
  return end > room ? Math.min(end + GAP_PX - room, keyboardHeight.value) : 0
}

/** In a page that shrinks above the keyboard, the field scrolls out from behind the page's end or a bar at its foot. */
async function scrollToField() {
  await nextTick()
  const field = document.activeElement
  if (!keyboardHeight.value || !field?.matches(FIELDS) || field.closest(MOVES_ITSELF))
    return
  const { left, width, bottom } = field.getBoundingClientRect()
  if (!field.contains(document.elementFromPoint(left + width / 2, bottom - 2)))
    field.scrollIntoView({ block: 'center' })
}

function raise() {
  const resizes = topPage()?.route.keyboardResize
  raised.value = resizes ? 0 : Math.round(hiddenPart())
  if (resizes)
    scrollToField()
}

export function followField(): void {
  watch(keyboardHeight, raise, { flush: 'post' })
  document.addEventListener('focusin', raise)
}
