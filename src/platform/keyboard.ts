import { ref } from 'vue'
import { onPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/** The height of the open keyboard in px; 0 if the system resizes the window instead */
export const keyboardHeight = ref(0)
export const isKeyboardOpen = ref(false)

function setHeight(height: number): void {
  keyboardHeight.value = Math.max(0, Math.round(height))
  isKeyboardOpen.value = keyboardHeight.value > 0
  document.documentElement.style.setProperty('--keyboard', `${keyboardHeight.value}px`)
}

export async function trackKeyboard(): Promise<void> {
  onPanelMessage('keyboard', ({ height }) => setHeight(height))
  if (isNativeApp) {
    const { Keyboard } = await import('@capacitor/keyboard')
    let fullHeight = window.innerHeight
    window.addEventListener('resize', () => {
      if (!isKeyboardOpen.value)
        fullHeight = window.innerHeight
    })
    // Some Android phones shrink the window instead, which shows when the keyboard opens for the first time. There, the
    // reported height includes the system's navigation keys.
    let coversApp = platform === 'ios'
    const onShow = (height: number) => {
      setHeight(coversApp ? height : 0)
      isKeyboardOpen.value = true
    }
    Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => onShow(keyboardHeight))
    Keyboard.addListener('keyboardDidShow', ({ keyboardHeight }) => {
      coversApp = fullHeight - window.innerHeight < keyboardHeight / 2
      onShow(keyboardHeight)
    })
    Keyboard.addListener('keyboardWillHide', () => setHeight(0))
    // The app keeps the focused field visible itself.
    Keyboard.setScroll({ isDisabled: true }).catch(() => {})
    return
  }
  const viewport = window.visualViewport
  const measure = () => {
    // Zooming also shrinks the visual viewport.
    if (viewport!.scale === 1)
      setHeight(window.innerHeight - viewport!.height - viewport!.offsetTop)
  }
  viewport?.addEventListener('resize', measure)
  viewport?.addEventListener('scroll', measure)
}
