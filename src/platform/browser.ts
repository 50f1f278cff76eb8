import { onPhone } from './shell'

/** Opens an address in a browser outside of the app. */
export function openOutside(url: string): void {
  window.open(url, onPhone ? '_system' : '_blank', 'noopener')
}

/** On phones a page of the web stands in the system's browser view, above the app. Resolves when the user closes it. */
export async function showWebView(url: string): Promise<void> {
  const { Browser } = await import('@capacitor/browser')
  await new Promise<void>((resolve, reject) => {
    const listening = Browser.addListener('browserFinished', () => {
      listening.then(listener => listener.remove())
      resolve()
    })
    Browser.open({ url, presentationStyle: 'fullscreen' }).catch(reject)
  })
}
