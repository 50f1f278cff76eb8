import { usePage } from '../page'

/**
 * Makes the back key close an open menu or sheet before it closes the page. With `ignoreTitleArrow`, the arrow in the
 * title bar still closes the page at once.
 */
export function closeOnBack(isOpen: () => unknown, close: () => void, { ignoreTitleArrow = false } = {}): void {
  usePage().onBack((byArrow) => {
    if (!isOpen() || (ignoreTitleArrow && byArrow))
      return true
    close()
    return false
  })
}
