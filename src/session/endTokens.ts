import { isRefusedWith, isUnanswered, TOKEN_EXPIRED } from '@/api/client'
import { logout } from '@/api/login'
import { getItem, setItem } from '@/store/cache'

/** Signing out continues without the server after this time. */
const TIMEOUT_MS = 5000

/** Invalidates a token on the server. Returns false if the server can't be reached. */
async function tryToEndToken(token: string, quiet = false): Promise<boolean> {
  const request = new AbortController()
  const timer = setTimeout(() => request.abort(), TIMEOUT_MS)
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
    clearTimeout(timer)
  }
}

/** Invalidates a token, or remembers to do it later if offline. Rejects if the server refuses. */
export async function invalidateToken(token: string): Promise<void> {
  if (!await tryToEndToken(token))
    setItem('openTokens', [...getItem('openTokens') ?? [], token])
}

const RETRY_DELAY_MS = 10_000
let retryTimer: ReturnType<typeof setTimeout> | undefined

/** Invalidates the tokens of offline sign-outs, so that a lost phone doesn't stay signed in. Retries until done. */
export async function endPendingTokens(): Promise<void> {
  clearTimeout(retryTimer)
  for (const token of getItem('openTokens') ?? []) {
    const ended = await tryToEndToken(token, true).catch(error => isRefusedWith(error, TOKEN_EXPIRED))
    if (ended)
      setItem('openTokens', (getItem('openTokens') ?? []).filter(one => one !== token))
  }
  clearTimeout(retryTimer)
  if (getItem('openTokens')?.length)
    retryTimer = setTimeout(endPendingTokens, RETRY_DELAY_MS)
}
