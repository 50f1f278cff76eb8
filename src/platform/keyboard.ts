import { ref } from 'vue'
import { onPanel } from './panel'
import { onPhone } from './shell'

/** Height of the open keyboard in px, 0 when it is closed. */
export const keyboardHeight = ref(0)

function set(height: number): void {
  keyboardHeight.value = Math.max(0, Math.round(height))
  document.documentElement.style.setProperty('--keyboard', `${keyboardHeight.value}px`)
}

export async function followKeyboard(): Promise<void> {
  onPanel('keyboard', ({ height }) => set(height))
  if (onPhone) {
    const { Keyboard } = await import('@capacitor/keyboard')
    let height = 0
    let whole = window.innerHeight
    // Some phones make the window smaller too: that part is free already.
    const resized = () => {
      if (!height)
        whole = window.innerHeight
      set(height && height - (whole - window.innerHeight))
    }
    const became = (now: number) => {
      height = now
      resized()
    }
    Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => became(keyboardHeight))
    Keyboard.addListener('keyboardWillHide', () => became(0))
    window.addEventListener('resize', resized)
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
