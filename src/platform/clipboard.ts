import { onPhone } from './shell'

export async function writeClipboard(text: string): Promise<void> {
  if (onPhone)
    await (await import('@capacitor/clipboard')).Clipboard.write({ string: text })
  else
    await navigator.clipboard.writeText(text)
}
