import type { PageParams } from './stack/address'
import type { Navigation } from './stack/stack'
import { shallowRef } from 'vue'
import { ENTRY_PAGE } from './stack/routes'
import { back, navigate, pages } from './stack/stack'

const LOCK_MS = 100
/** A page has just opened or closed: the second half of a double tap is still on its way. */
export const locked = shallowRef(false)

function once(move: () => void): void {
  if (locked.value)
    return
  locked.value = true
  setTimeout(() => locked.value = false, LOCK_MS)
  move()
}

type JumpMethod = Exclude<Navigation, 'navigateBack'>

/**
 * Opens a page; without an address it goes one page back, or to the chat tab from the last one.
 * A second call within 100 ms does nothing, so a double tap opens one page.
 */
export function jump_url(url = '', params: PageParams = {}, method: JumpMethod = 'navigateTo', handover?: unknown): void {
  once(() => {
    if (url)
      navigate(method, url, { params, handover })
    else if (!back())
      navigate('switchTab', ENTRY_PAGE)
  })
}

/** Opens a picker or an editor. Answers what it hands back, or nothing when it closes without an answer. */
export function askPage<Answer>(url: string, params: PageParams = {}, handover?: unknown): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    let opened = false
    once(() => opened = navigate('navigateTo', url, { params, handover, answer: value => resolve(value as Answer) }))
    if (!opened)
      resolve(undefined)
  })
}

/** The route of the page below the top one. */
export function get_current_pages(): string {
  return pages.at(-2)?.route.path ?? ''
}
