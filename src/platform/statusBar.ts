import { onPhone, shell } from './shell'

const GROUNDS = { dark: '#F8F8F8', light: '#0F1015' }

let chosen: 'dark' | 'light' = 'dark'

/** The phone's own line above the app is read against the page below it, whatever the phone's mode is. */
export async function setStatusText(text: 'dark' | 'light'): Promise<void> {
  chosen = text
  // A browser chooses the text by the ground that it is given.
  document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!.content = GROUNDS[text]
  if (!onPhone)
    return
  const { StatusBar, Style } = await import('@capacitor/status-bar')
  // Up to Android 14 pages don't learn what the line covers, and under it no window makes room for the keyboard. Later ones keep it over the page.
  if (shell === 'android') {
    await StatusBar.setOverlaysWebView({ overlay: false })
    await StatusBar.setBackgroundColor({ color: GROUNDS[text] })
  }
  await StatusBar.setStyle({ style: text === 'dark' ? Style.Light : Style.Dark })
}

const CLOSES_MS = 700

/** An iPhone forgets it when a camera or browser view has lain over the app, once that has slid away. */
export function restoreStatusText(): void {
  if (shell === 'ios' && chosen === 'light')
    setTimeout(() => setStatusText(chosen), CLOSES_MS)
}
