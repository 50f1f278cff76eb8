import { devPanel, onDevPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

export interface SystemEventListener {
  front: () => void
  hidden: () => void
  /** The phone's back key was pressed. */
  backKey: () => void
  /** The app was opened by a link, such as one that a friend has shared. */
  link: (text: string) => void
}

/**
 * Returns the link in the parameters of a shared URL, if any, and removes them from the address bar, so that a reload
 * doesn't open the link again.
 */
function takeSharedLink(): string | undefined {
  const values = new URLSearchParams(location.search)
  if (!values.has('t'))
    return undefined
  history.replaceState(history.state, '', location.pathname + location.hash)
  return `kvtim://${JSON.stringify(Object.fromEntries(values))}`
}

/**
 * Calls the listener when the app comes to the front or goes to the background, when the back key is pressed, and when
 * a link opens the app.
 */
export async function listenToSystemEvents(listener: SystemEventListener): Promise<void> {
  onDevPanelMessage('show', listener.front)
  onDevPanelMessage('hide', listener.hidden)
  onDevPanelMessage('back', listener.backKey)
  onDevPanelMessage('link', ({ text }) => {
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
  // A question of the system, such as for a permission, leaves the app in front. But iPhones report it as a change of the
  // app's state, and Android as a pause.
  if (platform === 'ios') {
    App.addListener('resume', listener.front)
    App.addListener('pause', listener.hidden)
  }
  else {
    App.addListener('appStateChange', ({ isActive }) => isActive ? listener.front() : listener.hidden())
  }
  App.addListener('backButton', listener.backKey)
  // The link that started the app arrives here, too, and only once. `getLaunchUrl` would return it again after a reload.
  App.addListener('appUrlOpen', ({ url }) => listener.link(url))
}

/**
 * Runs `work` just before the browser closes or reloads the page. A request can still be sent, but its response won't
 * arrive.
 */
export const onAppUnload = (work: () => void): void => window.addEventListener('pagehide', work)

/** Sends the app to the background, as the phone's home key does. */
export async function minimizeApp(): Promise<void> {
  if (isNativeApp)
    await (await import('@capacitor/app')).App.minimizeApp()
  else
    devPanel?.postMessage({ source: 'mivora-app', type: 'minimised' }, location.origin)
}
