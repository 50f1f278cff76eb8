import { createQueue } from '@/common/flow/createQueue'

/** Events change the local database one after the other, so that an older change never overwrites a newer one. */
export const eventQueue = createQueue()

/** Messages have their own queue: their order comes from the server time, so they needn't wait for events. */
export const messageQueue = createQueue()

/** Resolves when all queued packets have been handled. */
export const waitUntilIdle = async (): Promise<void> => void await Promise.all([eventQueue, messageQueue].map(lane => lane(async () => {})))

const TIMEOUT_MS = 8000

let signIn = new AbortController()
signIn.abort()

export function startPacketHandling(): void {
  signIn = new AbortController()
}

/** Cancels running requests when the user signs out. Resolves when all queued work has finished. */
export async function stopPacketHandling(): Promise<void> {
  signIn.abort()
  await waitUntilIdle()
}

export const hasSessionEnded = (): boolean => signIn.signal.aborted
/** Aborts requests when the user signs out. */
export const sessionSignal = (): AbortSignal => signIn.signal

export class TimeoutError extends Error {
  override name = 'NoAnswer'
}

/** Rejects when a request takes too long or the user signs out, so that it can't block the queue or reach the next account. */
export function withTimeout<T>(request: Promise<T>, timeoutMs = TIMEOUT_MS): Promise<T> {
  const { signal } = signIn
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new TimeoutError())
    const timer = setTimeout(giveUp, timeoutMs)
    signal.addEventListener('abort', giveUp)
    request.then(resolve, reject).finally(() => {
      clearTimeout(timer)
      signal.removeEventListener('abort', giveUp)
    })
  })
}
