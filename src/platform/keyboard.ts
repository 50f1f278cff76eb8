import { ref } from 'vue'
import { onDevPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/** The height of the open keyboard in px; 0 if the system resizes the window instead */
export const keyboardHeight = ref(0)
export const isKeyboardOpen = ref(false)

const INPUT_METHOD_KEY_CODE = 229

/**
 * Whether a pressed key belongs to an input method such as pinyin, for example the Enter that ends a composition.
 * `isComposing` doesn't tell: in Safari on Macs it is false for that Enter, and on Android it may be true for one that
 * sends, because the last word is still part of a composition.
 */
export const isInputMethodKey = ({ keyCode }: KeyboardEvent): boolean => keyCode === INPUT_METHOD_KEY_CODE

function setHeight(height: number): void {
  keyboardHeight.value = Math.max(0, Math.round(height))
  isKeyboardOpen.value = keyboardHeight.value > 0
  document.documentElement.style.setProperty('--keyboard', `${keyboardHeight.value}px`)
}

export async function trackKeyboardHeight(): Promise<void> {
  onDevPanelMessage('keyboard', ({ height }) => setHeight(height))
  if (isNativeApp) {
    const { Keyboard } = await import('@capacitor/keyboard')
    let fullHeight = window.innerHeight
    window.addEventListener('resize', () => {
      if (!isKeyboardOpen.value)
        fullHeight = window.innerHeight
    })
    // Whether the keyboard covers the app, as on iPhones. On some Android phones, the system shrinks the window
    // instead, which shows only when the keyboard has opened once. `keyboardHeight` must stay 0 there.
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
    // Prevents iPhones from scrolling to the focused field, because the app does that itself.
    Keyboard.setScroll({ isDisabled: true }).catch(() => {})
    return
  }
  const viewport = window.visualViewport
  const measure = () => {
    // Zooming in also shrinks the visual viewport, and must not be taken for a keyboard.
    if (viewport!.scale === 1)
      setHeight(window.innerHeight - viewport!.height - viewport!.offsetTop)
  }
  viewport?.addEventListener('resize', measure)
  viewport?.addEventListener('scroll', measure)
}
