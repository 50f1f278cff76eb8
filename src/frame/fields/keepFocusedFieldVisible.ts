import { nextTick, ref, watch } from 'vue'
import { keyboardHeight } from '@/platform/keyboard'
import { topPage } from '../stack/stack'

/** Distance to keep between the focused field and the keyboard */
const GAP_PX = 24

/** How far the page has moved up to keep the focused field above the keyboard, in px */
export const pageOffset = ref(0)

/**
 * Elements that move above the keyboard themselves, such as the input bar of a chat. The page doesn't move for fields
 * in them.
 */
const SELF_ADJUSTING = '[data-moves-itself]'
const FIELDS = 'input, textarea, [contenteditable]'

function measureHiddenHeight(): number {
  const field = document.activeElement
  const page = field?.closest('[data-page]')
  if (!keyboardHeight.value || !page || !field!.matches(FIELDS) || field!.closest(SELF_ADJUSTING))
    return 0
  // Measured relative to the page, because the page and the field may already have moved up together.
  const end = field!.getBoundingClientRect().bottom - page.getBoundingClientRect().top
  const visibleHeight = page.clientHeight - keyboardHeight.value
  return end > visibleHeight ? Math.min(end + GAP_PX - visibleHeight, keyboardHeight.value) : 0
}

/** Scrolls the focused field into view if something covers it, such as a bar above the keyboard. */
async function scrollToField() {
  await nextTick()
  const field = document.activeElement
  if (!field?.matches(FIELDS) || field.closest(SELF_ADJUSTING))
    return
  const { left, width, bottom, height } = field.getBoundingClientRect()
  // In a long text, only the browser knows where the caret is, and scrolls to it.
  const isLong = height > (innerHeight - keyboardHeight.value) / 2
  if (!isLong && !field.contains(document.elementFromPoint(left + width / 2, bottom - 2)))
    field.scrollIntoView({ block: 'center' })
}

function adjustPage() {
  const resizes = topPage()?.route.keyboardResize
  pageOffset.value = resizes ? 0 : Math.round(measureHiddenHeight())
  if (resizes && keyboardHeight.value)
    scrollToField()
}

/**
 * From now on, moves or scrolls the page whenever the keyboard would cover the focused field. Called once, when the app
 * starts.
 */
export function keepFocusedFieldVisible(): void {
  watch(keyboardHeight, adjustPage, { flush: 'post' })
  document.addEventListener('focusin', adjustPage)
  // On Android the keyboard shrinks the window itself, and `keyboardHeight` stays 0.
  let windowHeight = innerHeight
  addEventListener('resize', () => {
    if (innerHeight < windowHeight)
      scrollToField()
    windowHeight = innerHeight
  })
}
