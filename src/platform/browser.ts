import { openApp } from './openApp'
import { isNativeApp } from './platform'
import { restoreStatusBar } from './statusBar'

/** Opens a URL in the browser outside of the app. */
export function openExternalBrowser(url: string): void {
  // Web views can open windows only directly after a tap.
  if (isNativeApp)
    openApp(url).catch(error => console.debug('browser', error))
  else
    window.open(url, '_blank', 'noopener')
}

/** Opens a website in the phone's built-in browser view. Resolves when the user closes it. */
export async function showWebView(url: string): Promise<void> {
  const { Browser } = await import('@capacitor/browser')
  await new Promise<void>((resolve, reject) => {
    const listening = Browser.addListener('browserFinished', () => {
      listening.then(listener => listener.remove())
      restoreStatusBar()
      resolve()
    })
    Browser.open({ url, presentationStyle: 'fullscreen' }).catch(reject)
  })
}
