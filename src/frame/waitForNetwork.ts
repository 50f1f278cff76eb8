import { onAppEvent } from './appEvents'

/** Resolves when the device is online again, at the latest after `timeoutMs`. */
export async function waitForNetworkOrTimeout(timeoutMs: number): Promise<void> {
  let stop = () => {}
  const isBack = new Promise<void>(resolve => stop = onAppEvent('networkBack', resolve))
  await Promise.race([isBack, new Promise(resolve => setTimeout(resolve, timeoutMs))])
  stop()
}
