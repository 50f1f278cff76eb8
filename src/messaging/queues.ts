import { createQueue } from '@/common/flow/createQueue'

/** Events change the local database one after the other, so that an older change never overwrites a newer one. */
export const eventQueue = createQueue()

/** Messages have their own queue: their order comes from the server time, so they needn't wait for events. */
export const messageQueue = createQueue()

/** Resolves when all queued packets have been handled. */
export const waitUntilIdle = async (): Promise<void> => void await Promise.all([eventQueue, messageQueue].map(queue => queue(async () => {})))

const TIMEOUT_MS = 8000

let sessionController = new AbortController()
sessionController.abort()

/** Begins a session: from now on, packets are handled and requests are sent until `stopPacketHandling` is called. */
export function allowPacketHandling(): void {
  sessionController = new AbortController()
}

/** Cancels running requests when the user signs out. Resolves when all queued work has finished. */
export async function stopPacketHandling(): Promise<void> {
  sessionController.abort()
  await waitUntilIdle()
}

export const hasSessionEnded = (): boolean => sessionController.signal.aborted
/** Returns the signal that aborts requests when the user signs out. */
export const getSessionSignal = (): AbortSignal => sessionController.signal

export class TimeoutError extends Error {
  override name = 'NoAnswer'
}

/**
 * Rejects when a request takes too long or the user signs out. Otherwise it could block the queue, or its result could
 * be saved for the next account.
 */
export function withTimeoutOrSignOut<T>(request: Promise<T>, timeoutMs = TIMEOUT_MS): Promise<T> {
  const { signal } = sessionController
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new TimeoutError())
    const timer = setTimeout(giveUp, timeoutMs)
    signal.addEventListener('abort', giveUp)
    if (signal.aborted)
      giveUp()
    request.then(resolve, reject).finally(() => {
      clearTimeout(timer)
      signal.removeEventListener('abort', giveUp)
    })
  })
}
