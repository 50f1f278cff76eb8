import { EXPIRED, isUnanswered, refusedWith } from '@/api/client'
import { logout } from '@/api/login'
import { getItem, setItem } from '@/store/cache'

/** Signing out goes on without a server that stays silent for so long. */
const LONGEST_WAIT_MS = 5000

/** Has the server end a token; false when it can't be reached. */
async function end(token: string, quiet = false): Promise<boolean> {
  const request = new AbortController()
  const late = setTimeout(() => request.abort(), LONGEST_WAIT_MS)
  try {
    await logout(token, request.signal, quiet)
    return true
  }
  catch (error) {
    if (isUnanswered(error))
      return false
    throw error
  }
  finally {
    clearTimeout(late)
  }
}

/** Ends a token, now or as soon as there is a connection again. Rejects when the server refuses. */
export async function endToken(token: string): Promise<void> {
  if (!await end(token))
    setItem('openTokens', [...getItem('openTokens') ?? [], token])
}

const AGAIN_MS = 10_000
let next: ReturnType<typeof setTimeout> | undefined

/** Tells the server of the sign-outs that it doesn't know of yet, until it does: a lost phone would stay signed in. */
export async function endOpenTokens(): Promise<void> {
  clearTimeout(next)
  for (const token of getItem('openTokens') ?? []) {
    const ended = await end(token, true).catch(error => refusedWith(error, EXPIRED))
    if (ended)
      setItem('openTokens', (getItem('openTokens') ?? []).filter(one => one !== token))
  }
  clearTimeout(next)
  if (getItem('openTokens')?.length)
    next = setTimeout(endOpenTokens, AGAIN_MS)
}
