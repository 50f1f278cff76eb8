import { watch } from 'vue'
import { handleBackWithinPage } from './backKey'
import { back, navigate, pages } from './stack'

/**
 * The browser's history has one entry per open page, so that the browser's back button closes a page and a reload opens
 * the current one. An extra entry below the first page lets the app handle going back from that page, too. `at` is the
 * position of an entry.
 */
interface Entry { at: number }

const HISTORY_TIMEOUT_MS = 1500

export const toLocationHash = (url: string) => `#${url}`

export function readPageUrlFromHash(): string {
  return location.hash.startsWith('#/') ? location.hash.slice(1) : ''
}

/**
 * Returns the URL hash for the page at an index of the page stack. Pages opened for a result use the hash of the page
 * below, because after a reload nobody would receive their result.
 */
function hashAt(index: number): string {
  while (index > 0 && pages[index].onResult)
    index--
  return toLocationHash(pages[index].url)
}

export function startHistorySync(): void {
  let at = (history.state as Entry | null)?.at ?? 0
  /**
   * Number of history entries below that of the first page: the extra entry for going back from the first page, and
   * after a reload also those of pages that weren't opened again
   */
  const entriesBelow = Math.max(1, at - (pages.length - 1))
  let finishJump: (() => void) | undefined
  let syncing = Promise.resolve()

  function jump(steps: number): Promise<void> {
    return new Promise((resolve) => {
      const finish = () => {
        if (finishJump === finish)
          finishJump = undefined
        resolve()
      }
      finishJump = finish
      setTimeout(finish, HISTORY_TIMEOUT_MS)
      history.go(steps)
    })
  }

  async function updateHistory(): Promise<void> {
    const target = entriesBelow + pages.length - 1
    if (at > target) {
      await jump(target - at)
      // The user may have entered a URL while the history was moving, so read the position again.
      at = (history.state as Entry | null)?.at ?? target
    }
    while (at < entriesBelow + pages.length - 1) {
      at++
      history.pushState({ at }, '', hashAt(at - entriesBelow))
    }
    const address = hashAt(pages.length - 1)
    if (location.hash !== address || (history.state as Entry | null)?.at !== at)
      history.replaceState({ at }, '', address)
  }

  const sync = () => {
    syncing = syncing.then(updateHistory)
  }

  async function onPopState(event: PopStateEvent): Promise<void> {
    const entry = event.state as Entry | null
    if (finishJump && entry)
      return finishJump()
    if (!entry) {
      // Only entries of URLs that the user has entered have no state.
      const typed = readPageUrlFromHash()
      at++
      history.replaceState({ at }, '')
      if (!navigate('navigateTo', typed, { byLink: true }) && !navigate('switchTab', typed))
        sync()
      return
    }
    const steps = at - entry.at
    at = entry.at
    // The history already matches the page stack, so the app has caused this event, not the user.
    if (at === entriesBelow + pages.length - 1)
      return sync()
    const mayClose = steps > 0 && !handleBackWithinPage()
    if (mayClose && pages.length === 1) {
      // The user goes back from the first page: leave the app for the previous website. If there is none, the app stays
      // open.
      syncing = syncing.then(() => jump(-at - 1))
    }
    else if (!mayClose || !back()) {
      // The page stays open: going back has only closed an overlay, a guard has refused, or the user has gone forward,
      // which can't reopen a page. Return to the history entry of the open page.
      syncing = syncing.then(async () => {
        await jump(steps)
        at += steps
      })
    }
    sync()
  }

  // At a fresh start, the current history entry becomes the extra one below the first page, and the page gets a new
  // one. So the app notices when the user goes back from the first page.
  if (!history.state)
    history.replaceState({ at }, '', toLocationHash(pages[0].url))
  window.addEventListener('popstate', onPopState)
  watch(() => pages.map(page => page.key), sync, { flush: 'sync' })
  sync()
}
