import type { OpenPage } from './stack/stack'
import { watch } from 'vue'
import { isNavigationLocked } from './navigation'
import { pages, topPage } from './stack/stack'

/** Waits until a page is on top of the page stack. Returns false if the page was closed meanwhile. */
export async function waitUntilOnTop(page: OpenPage): Promise<boolean> {
  while (pages.includes(page)) {
    if (topPage() === page && !isNavigationLocked.value)
      return true
    await new Promise(resolve => watch(() => [pages.length, topPage(), isNavigationLocked.value], resolve, { once: true }))
  }
  return false
}

/**
 * Creates a guard for code that opens, replaces or closes a page after a request. Create it before the first `await`:
 *
 * const canContinue = createPageGuard()
 * const { data } = await withLoadingMask('加载中...', fetchAnswer())
 * if (await canContinue())
 * jump_url('/pages/answer', { id: data.id })
 *
 * If another page, such as an incoming call, covers this one, the guard waits for it. It returns false if the user has
 * closed the page or cancelled the loading.
 */
export function createPageGuard(): () => Promise<boolean> {
  const page = topPage()!
  const { cancelledWaits } = page
  return async () => await waitUntilOnTop(page) && page.cancelledWaits === cancelledWaits
}
