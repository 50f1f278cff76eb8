import { devPanel, onPanelMessage } from './devPanel'
import { isNativeApp } from './platform'

export interface LifecycleListener {
  front: () => void
  hidden: () => void
  /** The phone's back key was pressed. */
  backKey: () => void
  /** The app was opened by a link with its own URL scheme. */
  link: (text: string) => void
}

/** Session-storage key of the last opened link */
const OPENED_LINK_KEY = 'openedLink'

/**
 * Converts the parameters of a share URL to an app link. Removes them from the address, so that a reload doesn't open
 * it again.
 */
function takeSharedLink(): string | undefined {
  const values = new URLSearchParams(location.search)
  if (!values.has('t'))
    return undefined
  history.replaceState(history.state, '', location.pathname + location.hash)
  return `kvtim://${JSON.stringify(Object.fromEntries(values))}`
}

/** Calls the listener when the app comes to the front or goes to the background, and for links and the back key. */
export async function listenToLifecycle(listener: LifecycleListener): Promise<void> {
  onPanelMessage('show', listener.front)
  onPanelMessage('hide', listener.hidden)
  onPanelMessage('back', listener.backKey)
  onPanelMessage('link', ({ text }) => {
    listener.front()
    listener.link(text)
  })
  if (!isNativeApp) {
    document.addEventListener('visibilitychange', () => document.hidden ? listener.hidden() : listener.front())
    const link = takeSharedLink()
    if (link)
      listener.link(link)
    return
  }
  const { App } = await import('@capacitor/app')
  App.addListener('appStateChange', ({ isActive }) => isActive ? listener.front() : listener.hidden())
  App.addListener('backButton', listener.backKey)
  const open = (url: string) => {
    sessionStorage.setItem(OPENED_LINK_KEY, url)
    listener.link(url)
  }
  App.addListener('appUrlOpen', ({ url }) => open(url))
  // Some phones report the launch link twice, and keep it after a reload.
  const launched = await App.getLaunchUrl()
  if (launched?.url && launched.url !== sessionStorage.getItem(OPENED_LINK_KEY))
    open(launched.url)
}

/** Runs `work` just before the page closes or reloads. A request can still be sent, but its response won't arrive. */
export const beforePageCloses = (work: () => void): void => window.addEventListener('pagehide', work)

/** Sends the app to the background. */
export async function minimizeApp(): Promise<void> {
  if (isNativeApp)
    await (await import('@capacitor/app')).App.minimizeApp()
  else
    devPanel?.postMessage({ source: 'mivora-app', type: 'minimised' }, location.origin)
}

/** Brings the app to the front. Returns false if only the user can do that. */
export function bringToFront(): boolean {
  if (isNativeApp)
    location.href = 'kvtim://live_swiper_room'
  else
    window.focus()
  return isNativeApp || document.hasFocus()
}
