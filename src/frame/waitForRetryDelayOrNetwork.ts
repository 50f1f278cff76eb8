import { onAppEvent } from './appEvents'

/** Waits before a request is repeated: `delayMs`, or less if the device was offline and is online again earlier. */
export async function waitForRetryDelayOrNetwork(delayMs: number): Promise<void> {
  let stop = () => {}
  const isBack = new Promise<void>(resolve => stop = onAppEvent('networkBack', resolve))
  await Promise.race([isBack, new Promise(resolve => setTimeout(resolve, delayMs))])
  stop()
}
