import { watch } from 'vue'

/** Sends what stands in a field. Answers what is left there then: all that was typed meanwhile, though it be the same words. */
export async function sendWritten(text: () => string, send: () => Promise<unknown>): Promise<string> {
  const sent = text()
  let stands = true
  const stop = watch(text, now => stands &&= now.startsWith(sent), { flush: 'sync' })
  try {
    await send()
    return text().slice(stands ? sent.length : 0)
  }
  finally {
    stop()
  }
}
