import { usePage } from '../page'

/** What lies open on a page closes with the step back, before the page does. With `byKey` the arrow in the title leaves at once. */
export function closeFirst(isOpen: () => unknown, close: () => void, { byKey = false } = {}): void {
  usePage().onBack((byArrow) => {
    if (!isOpen() || (byKey && byArrow))
      return true
    close()
    return false
  })
}
