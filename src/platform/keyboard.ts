import { ref } from 'vue'
import { onPanel } from './panel'
import { onPhone, shell } from './shell'

/** How much of the app the open keyboard covers, in px: nothing where the system makes room for it. */
export const keyboardHeight = ref(0)
export const isKeyboardOpen = ref(false)

function set(height: number): void {
  keyboardHeight.value = Math.max(0, Math.round(height))
  isKeyboardOpen.value = keyboardHeight.value > 0
  document.documentElement.style.setProperty('--keyboard', `${keyboardHeight.value}px`)
}

export async function followKeyboard(): Promise<void> {
  onPanel('keyboard', ({ height }) => set(height))
  if (onPhone) {
    const { Keyboard } = await import('@capacitor/keyboard')
    let whole = window.innerHeight
    window.addEventListener('resize', () => {
      if (!isKeyboardOpen.value)
        whole = window.innerHeight
    })
    // Some Androids make the window smaller instead; the height that they tell counts the system's own keys below it.
    // Which kind it is shows when the keyboard has come up for the first time.
    let covers = shell === 'ios'
    const rises = (height: number) => {
      set(covers ? height : 0)
      isKeyboardOpen.value = true
    }
    Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => rises(keyboardHeight))
    Keyboard.addListener('keyboardDidShow', ({ keyboardHeight }) => {
      covers = whole - window.innerHeight < keyboardHeight / 2
      rises(keyboardHeight)
    })
    Keyboard.addListener('keyboardWillHide', () => set(0))
    // The app moves its fields by itself; only iPhones would do it too.
    Keyboard.setScroll({ isDisabled: true }).catch(() => {})
    return
  }
  const seen = window.visualViewport
  const measure = () => {
    // A zoomed page is no keyboard.
    if (seen!.scale === 1)
      set(window.innerHeight - seen!.height - seen!.offsetTop)
  }
  seen?.addEventListener('resize', measure)
  seen?.addEventListener('scroll', measure)
}
