import { isNativeApp } from './platform'

/** The text that the app copied last, for browsers that don't allow reading the clipboard */
let lastCopiedText = ''

export async function writeClipboard(text: string): Promise<void> {
  if (isNativeApp)
    await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
  else
    await navigator.clipboard.writeText(text)
  lastCopiedText = text
}

/** Returns the text in the clipboard, or '' if there is none. */
export async function readClipboard(): Promise<string> {
  try {
    if (!isNativeApp)
      return await navigator.clipboard.readText()
    const { type, value } = await (await import('@capacitor/clipboard')).Clipboard.read()
    return type === 'text/plain' ? value ?? '' : ''
  }
  catch (error) {
    // iPhones throw an error if the clipboard is empty.
    console.debug('clipboard', error)
    return isNativeApp ? '' : lastCopiedText
  }
}
