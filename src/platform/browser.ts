import { launchAppForUrl } from './launchAppForUrl'
import { isNativeApp } from './platform'
import { reapplyStatusBarTextColor } from './statusBar'

/** Opens a URL in the browser outside of the app. */
export function openExternalBrowser(url: string): void {
  // On phones, `window.open` works only directly after a tap, so the system opens the URL.
  if (isNativeApp)
    launchAppForUrl(url).catch(error => console.debug('browser', error))
  else
    window.open(url, '_blank', 'noopener')
}

/** Opens a website in a browser view above the app, which only phones have. Resolves when the user closes it. */
export async function showWebViewUntilClosed(url: string): Promise<void> {
  const { Browser } = await import('@capacitor/browser')
  await new Promise<void>((resolve, reject) => {
    const listening = Browser.addListener('browserFinished', () => {
      listening.then(listener => listener.remove())
      reapplyStatusBarTextColor()
      resolve()
    })
    Browser.open({ url, presentationStyle: 'fullscreen' }).catch(reject)
  })
}
