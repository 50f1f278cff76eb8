import { turns } from '@/common/flow/turns'

/**
 * What events change in the local store they change in this lane, one after the other:
 * yesterday's name never comes after today's.
 */
export const inOrder = turns()

/** Messages have a lane of their own: the server dates them, and they wait for nothing that an event asks of it. */
export const atOnce = turns()

/** Resolves when what has come is done. */
export const idle = async (): Promise<void> => void await Promise.all([inOrder, atOnce].map(lane => lane(async () => {})))

const LONGEST_ANSWER_MS = 8000

/** Nobody is signed in at first. */
let signIn = new AbortController()
signIn.abort()

export function beginSignIn(): void {
  signIn = new AbortController()
}

/** Lets the work that has begun finish. */
export async function endSignIn(): Promise<void> {
  signIn.abort()
  await idle()
}

export const hasEnded = (): boolean => signIn.signal.aborted
/** Ends what the sign-in has begun to fetch. */
export const endOfSignIn = (): AbortSignal => signIn.signal

export class NoAnswer extends Error {
  override name = 'NoAnswer'
}

/** What work of the lane asks the server. It doesn't hold the others up for long, and a late answer never reaches the next account. */
export function answerTo<T>(request: Promise<T>, longest = LONGEST_ANSWER_MS): Promise<T> {
  const { signal } = signIn
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new NoAnswer())
    const patience = setTimeout(giveUp, longest)
    signal.addEventListener('abort', giveUp)
    request.then(resolve, reject).finally(() => {
      clearTimeout(patience)
      signal.removeEventListener('abort', giveUp)
    })
  })
}
