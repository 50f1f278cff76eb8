import { watch } from 'vue'
import { mayGo } from './leave'
import { back, navigate, pages } from './stack'

/**
 * The browser's history holds one entry a page of the stack, so that its back button closes one page
 * and a reload opens the page that the address names. One more lies below them: the lowest page, too, is asked
 * before it is left, and what lies above it closes first.
 */
interface Entry { at: number }

const LONGEST_JUMP_MS = 1500

export const addressOf = (url: string) => `#${url}`

export function pageInAddress(): string {
  return location.hash.startsWith('#/') ? location.hash.slice(1) : ''
}

/**
 * After a reload nobody would hear the answer of a picker, a sheet or a cashier: it stands under the address of the page
 * that asked, which then opens again.
 */
function addressAt(place: number): string {
  while (place > 0 && pages[place].answer)
    place--
  return addressOf(pages[place].url)
}

export function followAddressBar(): void {
  let at = (history.state as Entry | null)?.at ?? 0
  /** History entries below the lowest page, more than one after a reload in the middle */
  const below = Math.max(1, at - (pages.length - 1))
  let jumped: (() => void) | undefined
  let syncing = Promise.resolve()

  function jump(steps: number): Promise<void> {
    return new Promise((resolve) => {
      const arrived = () => {
        if (jumped === arrived)
          jumped = undefined
        resolve()
      }
      jumped = arrived
      setTimeout(arrived, LONGEST_JUMP_MS)
      history.go(steps)
    })
  }

  async function follow(): Promise<void> {
    const wanted = below + pages.length - 1
    if (at > wanted) {
      await jump(wanted - at)
      // Somebody may have typed an address meanwhile.
      at = (history.state as Entry | null)?.at ?? wanted
    }
    while (at < below + pages.length - 1) {
      at++
      history.pushState({ at }, '', addressAt(at - below))
    }
    const address = addressAt(pages.length - 1)
    if (location.hash !== address || (history.state as Entry | null)?.at !== at)
      history.replaceState({ at }, '', address)
  }

  const sync = () => {
    syncing = syncing.then(follow)
  }

  async function moved(event: PopStateEvent): Promise<void> {
    const entry = event.state as Entry | null
    if (jumped && entry)
      return jumped()
    if (!entry) {
      // Somebody typed an address.
      const typed = pageInAddress()
      at++
      history.replaceState({ at }, '')
      if (!navigate('navigateTo', typed, { byLink: true }) && !navigate('switchTab', typed))
        sync()
      return
    }
    const steps = at - entry.at
    at = entry.at
    // The history has arrived where the app had sent it: this was no step of the user's.
    if (at === below + pages.length - 1)
      return sync()
    const goes = steps > 0 && mayGo()
    if (goes && pages.length === 1) {
      // Leaves for the web page that was open before the app. If there was none, the app stays.
      syncing = syncing.then(() => jump(-at - 1))
    }
    else if (!goes || !back()) {
      // Pages that were closed stay closed, and a page that refuses stays.
      syncing = syncing.then(async () => {
        await jump(steps)
        at += steps
      })
    }
    sync()
  }

  // An app that is opened at one of its upper pages has the lowest one before it.
  if (!history.state)
    history.replaceState({ at }, '', addressOf(pages[0].url))
  window.addEventListener('popstate', moved)
  watch(() => pages.map(page => page.key), sync, { flush: 'sync' })
  sync()
}
