import type { Navigation } from './stack/stack'
import type { PageParams } from './stack/urls'
import { shallowRef } from 'vue'
import { ENTRY_PAGE } from './stack/routes'
import { back, navigate, pages } from './stack/stack'

const LOCK_MS = 100
/**
 * True for a moment after a page was opened or closed. Further navigation is ignored then, so that the second half of a
 * double tap has no effect.
 */
export const isNavigationLocked = shallowRef(false)

function ignoreDoubleTap(action: () => void): void {
  if (isNavigationLocked.value)
    return
  isNavigationLocked.value = true
  setTimeout(() => isNavigationLocked.value = false, LOCK_MS)
  action()
}

type JumpMethod = Exclude<Navigation, 'navigateBack'>

/**
 * Opens a page. Without a URL, goes back, or to the chat tab if there's no page to go back to. Ignores a second call
 * within 100 ms, so that a double tap opens only one page.
 */
export function jump_url(url = '', params: PageParams = {}, method: JumpMethod = 'navigateTo', handover?: unknown): void {
  ignoreDoubleTap(() => {
    if (url)
      navigate(method, url, { params, handover })
    else if (!back())
      navigate('switchTab', ENTRY_PAGE)
  })
}

/**
 * Opens a page on which the user picks or edits something. Resolves with the result, or with undefined if the page is
 * closed without one.
 */
export function openPageForResult<Answer>(url: string, params: PageParams = {}, handover?: unknown): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    let opened = false
    ignoreDoubleTap(() => opened = navigate('navigateTo', url, { params, handover, onResult: value => resolve(value as Answer) }))
    if (!opened)
      resolve(undefined)
  })
}

/** Returns the path of the page below the top one, or an empty text if there is none. */
export function get_current_pages(): string {
  return pages.at(-2)?.route.path ?? ''
}
