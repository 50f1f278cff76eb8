import type { Page } from '@playwright/test'

/** Types like an input method: letters are part of a composition until the chosen word replaces them. */
export async function createInputMethod(page: Page) {
  const devtools = await page.context().newCDPSession(page)
  async function compose(letters: string) {
    for (let length = 1; length <= letters.length; length++)
      await devtools.send('Input.imeSetComposition', { text: letters.slice(0, length), selectionStart: length, selectionEnd: length })
  }
  async function write(letters: string, word: string) {
    await compose(letters)
    await devtools.send('Input.insertText', { text: word })
  }
  /** Presses Enter on Android's on-screen keyboard, whose keys have no `code`. */
  const pressEnterOnScreen = () => devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Enter', text: '\r', windowsVirtualKeyCode: 13 })
  return { compose, write, pressEnterOnScreen }
}
