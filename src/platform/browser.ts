import { openApp } from './apps'
import { onPhone } from './shell'
import { restoreStatusText } from './statusBar'

/** Opens an address in a browser outside of the app. */
export function openOutside(url: string): void {
  // Web views open a window only right after a tap.
  if (onPhone)
    openApp(url).catch(error => console.debug('browser', error))
  else
    window.open(url, '_blank', 'noopener')
}

/** On phones a page of the web stands in the system's browser view, above the app. Resolves when the user closes it. */
export async function showWebView(url: string): Promise<void> {
  const { Browser } = await import('@capacitor/browser')
  await new Promise<void>((resolve, reject) => {
    const listening = Browser.addListener('browserFinished', () => {
      listening.then(listener => listener.remove())
      restoreStatusText()
      resolve()
    })
    Browser.open({ url, presentationStyle: 'fullscreen' }).catch(reject)
  })
}
