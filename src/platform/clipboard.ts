import { onPhone } from './shell'

/** What the app has copied last, for browsers that let no page read */
let copied = ''

export async function writeClipboard(text: string): Promise<void> {
  if (onPhone)
    await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
  else
    await navigator.clipboard.writeText(text)
  copied = text
}

/** The text that was copied last, in this app or in another; empty when there is none. */
export async function readClipboard(): Promise<string> {
  try {
    if (!onPhone)
      return await navigator.clipboard.readText()
    const { type, value } = await (await import('@capacitor/clipboard')).Clipboard.read()
    return type === 'text/plain' ? value ?? '' : ''
  }
  catch (error) {
    // iPhones refuse to read an empty one.
    console.debug('clipboard', error)
    return onPhone ? '' : copied
  }
}
