import type { Ref } from 'vue'
import { onMounted, onUnmounted, ref } from 'vue'

/** Nearer to the newest end than this, the reader follows what comes. */
const FOLLOWS_PX = 24
const SLIDE_MS = 180
/** Further than this the list jumps: a long ride past other messages tells the eye nothing. */
const SLIDE_SCREENS = 3

const still = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/**
 * Keeps the line that is being read where it is, whatever comes, goes or grows around it.
 *
 * The scroller is a reversed column: its offset counts from the newest end. So older messages, a keyboard and
 * a growing field move nothing by themselves, and only a change below the reader has to be made up for.
 */
export function useAnchor(scroller: Ref<HTMLElement | null>, content: Ref<HTMLElement | null>, live: () => boolean) {
  /** The newest message is in sight: new ones are shown as they come. */
  const follows = ref(true)
  let anchor: { row: Element, below: number } | undefined
  let height = 0

  /** How much stands below a row. Scrolling doesn't change it. */
  const heightBelow = (row: Element) => content.value!.getBoundingClientRect().bottom - row.getBoundingClientRect().bottom

  function rowInSight(): Element | undefined {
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

  /** After every move of the reader */
  function look() {
    follows.value = live() && -scroller.value!.scrollTop < FOLLOWS_PX
    const row = follows.value ? undefined : rowInSight()
    anchor = row && { row, below: heightBelow(row) }
  }

  /** After every change of the content, before it is painted. A message that has just come slides in. */
  function hold(comes = false) {
    const box = scroller.value
    if (!box || !content.value)
      return
    const grown = content.value.offsetHeight - height
    height += grown
    if (!anchor) {
      if (comes && grown > 0 && !still())
        content.value.animate({ transform: [`translateY(${grown}px)`, 'none'] }, { duration: SLIDE_MS, easing: 'ease-out' })
      return
    }
    if (!anchor.row.isConnected)
      return look()
    const added = heightBelow(anchor.row) - anchor.below
    if (Math.abs(added) < 1)
      return
    anchor.below += added
    box.scrollTop -= added
  }

  const sizes = new ResizeObserver(() => hold())
  onMounted(() => sizes.observe(content.value!))
  onUnmounted(() => sizes.disconnect())

  function toNewest() {
    const box = scroller.value!
    const near = -box.scrollTop < box.clientHeight * SLIDE_SCREENS
    anchor = undefined
    follows.value = live()
    box.scrollTo({ top: 0, behavior: near && !still() ? 'smooth' : 'instant' })
  }

  /** Another run of messages has taken the place of the one that was read. */
  function stayAtEnd() {
    anchor = undefined
    scroller.value!.scrollTop = 0
    follows.value = live()
  }

  return { follows, look, hold, toNewest, stayAtEnd }
}
