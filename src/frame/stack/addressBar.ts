import { watch } from 'vue'
import { handleBackStep } from './backStep'
import { back, navigate, pages } from './stack'

/**
 * Syncs the page stack with the browser's history, one entry per page, so that the back button closes a page and a
 * reload opens the current one. An extra entry below the first page makes its back handlers run, too.
 */
interface Entry { at: number }

const HISTORY_TIMEOUT_MS = 1500

export const toHash = (url: string) => `#${url}`

export function pageUrlInHash(): string {
  return location.hash.startsWith('#/') ? location.hash.slice(1) : ''
}

/**
 * Returns the hash for a page. Pages opened for a result use the one of the page below, because nobody would receive
 * their result after a reload.
 */
function hashAt(index: number): string {
  while (index > 0 && pages[index].onResult)
    index--
  return toHash(pages[index].url)
}

export function syncAddressBar(): void {
  let at = (history.state as Entry | null)?.at ?? 0
  /** The number of history entries below the first page; more than one after a reload */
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
      // The user may have entered a URL meanwhile.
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
      // The user has entered a URL.
      const typed = pageUrlInHash()
      at++
      history.replaceState({ at }, '')
      if (!navigate('navigateTo', typed, { byLink: true }) && !navigate('switchTab', typed))
        sync()
      return
    }
    const steps = at - entry.at
    at = entry.at
    // This event comes from the app's own navigation, not from the user.
    if (at === entriesBelow + pages.length - 1)
      return sync()
    const mayClose = steps > 0 && handleBackStep()
    if (mayClose && pages.length === 1) {
      // Leaves the app for the previous website. If there is none, the app stays open.
      syncing = syncing.then(() => jump(-at - 1))
    }
    else if (!mayClose || !back()) {
      // Restores the history if the page refuses to close, or if the user has gone forward.
      syncing = syncing.then(async () => {
        await jump(steps)
        at += steps
      })
    }
    sync()
  }

  // If the app is opened at an inner page, add an entry for the first page.
  if (!history.state)
    history.replaceState({ at }, '', toHash(pages[0].url))
  window.addEventListener('popstate', onPopState)
  watch(() => pages.map(page => page.key), sync, { flush: 'sync' })
  sync()
}
