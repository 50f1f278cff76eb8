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
    Keyboard.addListener('keyboardWillShow', ({ keyboardHeight: height }) => set(height))
    Keyboard.addListener('keyboardWillHide', () => set(0))
    return
  }
  const seen = window.visualViewport
  seen?.addEventListener('resize', () => {
    // A zoomed page is no keyboard.
    if (seen.scale === 1)
      set(window.innerHeight - seen.height)
  })
}
