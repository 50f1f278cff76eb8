import { watch } from 'vue'

/**
 * Sends the text of a field. Returns what must stay in the field: only text typed during the request, even if the user
 * has deleted the sent text and typed the same again.
 */
export async function sendAndReturnRemainingInput(text: () => string, send: () => Promise<unknown>): Promise<string> {
  const sent = text()
  let isUnchanged = true
  const stop = watch(text, now => isUnchanged &&= now.startsWith(sent), { flush: 'sync' })
  try {
    await send()
    return text().slice(isUnchanged ? sent.length : 0)
  }
  finally {
    stop()
  }
}
