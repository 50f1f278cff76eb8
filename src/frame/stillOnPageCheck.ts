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
 * Creates a check for code that opens, replaces or closes a page after a request: whether the user is still on the page
 * from before. Create it before the first `await`:
 *
 *     const canContinue = createStillOnPageCheck()
 *     const { data } = await withLoadingMask('加载中...', fetchAnswer())
 *     if (await canContinue())
 *       jump_url('/pages/answer', { id: data.id })
 *
 * If another page, such as an incoming call, covers this one, the check waits until that page is closed. It returns
 * false if the user has closed this page or cancelled the loading.
 */
export function createStillOnPageCheck(): () => Promise<boolean> {
  const page = topPage()!
  const { cancelledWaits } = page
  return async () => await waitUntilOnTop(page) && page.cancelledWaits === cancelledWaits
}
