import { onPanel, panel } from './panel'
import { onPhone } from './shell'

export interface LifeListener {
  front: () => void
  hidden: () => void
  /** The phone's back key */
  backKey: () => void
  /** The app was opened by a link of its own scheme. */
  link: (text: string) => void
}

/** Holds the link that was opened last, until the app ends. */
const OPENED = 'openedLink'

/** What a shared link named when it led to this page. Its values leave the address: a reload doesn't open it again. */
function sharedLink(): string | undefined {
  const values = new URLSearchParams(location.search)
  if (!values.has('t'))
    return undefined
  history.replaceState(history.state, '', location.pathname + location.hash)
  return `kvtim://${JSON.stringify(Object.fromEntries(values))}`
}

/** Follows the app between front and back. */
export async function followLife(listener: LifeListener): Promise<void> {
  onPanel('show', listener.front)
  onPanel('hide', listener.hidden)
  onPanel('back', listener.backKey)
  onPanel('link', ({ text }) => {
    listener.front()
    listener.link(text)
  })
  if (!onPhone) {
    document.addEventListener('visibilitychange', () => document.hidden ? listener.hidden() : listener.front())
    const link = sharedLink()
    if (link)
      listener.link(link)
    return
  }
  const { App } = await import('@capacitor/app')
  App.addListener('appStateChange', ({ isActive }) => isActive ? listener.front() : listener.hidden())
  App.addListener('backButton', listener.backKey)
  const open = (url: string) => {
    sessionStorage.setItem(OPENED, url)
    listener.link(url)
  }
  App.addListener('appUrlOpen', ({ url }) => open(url))
  // The link that has started the app comes both ways on some phones, and stays there for a page that reloads.
  const launched = await App.getLaunchUrl()
  if (launched?.url && launched.url !== sessionStorage.getItem(OPENED))
    open(launched.url)
}

/** The last moment before the app's page goes, as in a reload: time for a word, not for its answer */
export const whenClosing = (work: () => void): void => window.addEventListener('pagehide', work)

/** Sends the app to the back; it keeps running. */
export async function leaveToBack(): Promise<void> {
  if (onPhone)
    await (await import('@capacitor/app')).App.minimizeApp()
  else
    panel?.postMessage({ source: 'mivora-app', type: 'minimised' }, location.origin)
}

/** Brings the app back to the front. False where only the user can do that. */
export function returnToFront(): boolean {
  if (onPhone)
    location.href = 'kvtim://live_swiper_room'
  else
    window.focus()
  return onPhone || document.hasFocus()
}
