import { isNativeApp } from './platform'

/** The last copied text, for browsers that don't allow reading the clipboard */
let copied = ''

export async function writeClipboard(text: string): Promise<void> {
  if (isNativeApp)
    await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
  else
    await navigator.clipboard.writeText(text)
  copied = text
}

/** The text in the clipboard; empty if there is none */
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
    return isNativeApp ? '' : copied
  }
}
