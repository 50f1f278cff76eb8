import type { Ref } from 'vue'
import { onMounted, onUnmounted, ref } from 'vue'

/** If the list is scrolled up by less than this, it stays at the end when new messages arrive. */
const FOLLOW_DISTANCE_PX = 24
const ANIMATION_MS = 180
/** If the newest message is further away than this many screens, the list jumps to it without animation. */
const MAX_ANIMATED_SCREENS = 3

const prefersReducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/**
 * Keeps the visible messages in place when others are added, removed or resized.
 *
 * The scroller is a reversed column, so its offset is measured from the newest message. Older messages and the keyboard
 * therefore move nothing, and only changes below the visible part need a correction.
 */
export function useScrollAnchor(scroller: Ref<HTMLElement | null>, content: Ref<HTMLElement | null>, live: () => boolean) {
  /** Whether the list is scrolled to the newest message, and stays at the end when new ones arrive */
  const follows = ref(true)
  let anchor: { row: Element, below: number } | undefined
  let contentHeight = 0

  /** The height of everything below a message; scrolling doesn't change it. */
  const heightBelow = (row: Element) => content.value!.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom

  function firstVisibleRow(): Element | undefined {
    const rows = content.value!.querySelectorAll('[data-row]')
    const top = scroller.value!.getBoundingClientRect().top
    let [from, to] = [0, rows.length - 1]
    while (from < to) {
      const middle = (from + to) >> 1
      if (rows[middle].getBoundingClientRect().bottom > top)
        to = middle
      else
        from = middle + 1
    }
    return rows[from]
  }

  /** Remembers the first visible message, which `restorePosition` keeps in place. Call after each scroll. */
  function updateAnchor() {
    follows.value = live() && -scroller.value!.scrollTop < FOLLOW_DISTANCE_PX
    const row = follows.value ? undefined : firstVisibleRow()
    anchor = row && { row, below: heightBelow(row) }
  }

  /**
   * Restores the scroll position. Call after each change of the content, before it's painted. With `isNewMessage`, a
   * list that is at its end slides up to the new message.
   */
  function restorePosition(isNewMessage = false) {
    const box = scroller.value
    if (!box || !content.value)
      return
    const grown = content.value.offsetHeight - contentHeight
    contentHeight += grown
    if (!anchor) {
      if (isNewMessage && grown > 0 && !prefersReducedMotion())
        content.value.animate({ transform: [`translateY(${grown}px)`, 'none'] }, { duration: ANIMATION_MS, easing: 'ease-out' })
      return
    }
    if (!anchor.row.isConnected)
      return updateAnchor()
    const added = heightBelow(anchor.row) - anchor.below
    if (Math.abs(added) < 1)
      return
    anchor.below += added
    box.scrollTop -= added
  }

  const resizeObserver = new ResizeObserver(() => restorePosition())
  onMounted(() => resizeObserver.observe(content.value!))
  onUnmounted(() => resizeObserver.disconnect())

  function scrollToNewest() {
    const box = scroller.value!
    const near = -box.scrollTop < box.clientHeight * MAX_ANIMATED_SCREENS
    anchor = undefined
    follows.value = live()
    box.scrollTo({ top: 0, behavior: near && !prefersReducedMotion() ? 'smooth' : 'instant' })
  }

  /** Jumps to the newest message without animation, after the whole list was replaced. */
  function jumpToEnd() {
    anchor = undefined
    scroller.value!.scrollTop = 0
    follows.value = live()
  }

  return { follows, updateAnchor, restorePosition, scrollToNewest, jumpToEnd }
}
