import { SystemBars, SystemBarsStyle, SystemBarType } from '@capacitor/core'
import { isNativeApp, platform } from './platform'

const BACKGROUNDS = { dark: '#F8F8F8', light: '#0F1015' }

let currentText: 'dark' | 'light' = 'dark'

/** Sets the colour of the status bar's text to match the page below it. */
export async function setStatusBarTextColor(text: 'dark' | 'light'): Promise<void> {
  currentText = text
  // Browsers choose a text colour that is legible on the theme colour.
  document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!.content = BACKGROUNDS[text]
  if (!isNativeApp)
    return
  const { StatusBar, Style } = await import('@capacitor/status-bar')
  // Up to Android 14, the page begins below the status bar: a status bar that covers the page would hide content and
  // prevent the keyboard from resizing the window. In later versions, it always covers the page.
  if (platform === 'android') {
    await StatusBar.setOverlaysWebView({ overlay: false })
    await StatusBar.setBackgroundColor({ color: BACKGROUNDS[text] })
    // Both plug-ins apply their own colours again when the phone's configuration changes, for example to dark mode.
    await SystemBars.setStyle({ bar: SystemBarType.StatusBar, style: text === 'dark' ? SystemBarsStyle.Light : SystemBarsStyle.Dark })
    // The navigation bar is black or has a dark scrim, so its buttons stay white.
    await SystemBars.setStyle({ bar: SystemBarType.NavigationBar, style: SystemBarsStyle.Dark })
  }
  await StatusBar.setStyle({ style: text === 'dark' ? Style.Light : Style.Dark })
}

const CLOSING_ANIMATION_MS = 700

/**
 * Sets the text colour of an iPhone's status bar again, which the phone resets when a camera or browser view closes.
 */
export function reapplyStatusBarTextColor(): void {
  if (platform === 'ios' && currentText === 'light')
    setTimeout(() => setStatusBarTextColor(currentText), CLOSING_ANIMATION_MS)
}
