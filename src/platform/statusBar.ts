import { isNativeApp, platform } from './platform'

const BACKGROUNDS = { dark: '#F8F8F8', light: '#0F1015' }

let currentText: 'dark' | 'light' = 'dark'

/** Sets the colour of the status bar's text to match the page below it. */
export async function setStatusBarTextColor(text: 'dark' | 'light'): Promise<void> {
  currentText = text
  // Browsers choose the text colour by the theme colour.
  document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!.content = BACKGROUNDS[text]
  if (!isNativeApp)
    return
  const { StatusBar, Style } = await import('@capacitor/status-bar')
  // Up to Android 14, a status bar over the page would hide content and prevent the keyboard from resizing the window.
  // Later versions always place it over the page.
  if (platform === 'android') {
    await StatusBar.setOverlaysWebView({ overlay: false })
    await StatusBar.setBackgroundColor({ color: BACKGROUNDS[text] })
  }
  await StatusBar.setStyle({ style: text === 'dark' ? Style.Light : Style.Dark })
}

const CLOSING_ANIMATION_MS = 700

/** iPhones reset the text colour after a camera or browser view has closed. */
export function restoreStatusBar(): void {
  if (platform === 'ios' && currentText === 'light')
    setTimeout(() => setStatusBarTextColor(currentText), CLOSING_ANIMATION_MS)
}
