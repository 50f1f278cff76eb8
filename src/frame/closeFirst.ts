import { usePage } from './page'

/** What lies open on a page closes with the step back, before the page does. */
export function closeFirst(isOpen: () => unknown, close: () => void): void {
  usePage().onBack(() => {
    if (!isOpen())
      return true
    close()
    return false
  })
}
