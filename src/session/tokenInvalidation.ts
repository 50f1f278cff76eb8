import { isNoResponseError, isRefusedWith, TOKEN_EXPIRED } from '@/api/client'
import { logout } from '@/api/login'
import { getItem, setItem } from '@/store/cache'

/** If the server hasn't answered after this time, the user is signed out on this device without waiting longer. */
const TIMEOUT_MS = 5000

/** Invalidates a token on the server. Returns false if the server can't be reached, and rejects if it refuses. */
async function tryToInvalidateToken(token: string, quiet = false): Promise<boolean> {
  const request = new AbortController()
  const timer = setTimeout(() => request.abort(), TIMEOUT_MS)
  try {
    await logout(token, request.signal, quiet)
    return true
  }
  catch (error) {
    if (isNoResponseError(error))
      return false
    throw error
  }
  finally {
    clearTimeout(timer)
  }
}

/**
 * Invalidates a token on the server. If the server can't be reached, saves the token for `retryTokenInvalidations`.
 * Rejects if the server refuses.
 */
export async function invalidateTokenNowOrLater(token: string): Promise<void> {
  if (!await tryToInvalidateToken(token))
    setItem('openTokens', [...getItem('openTokens') ?? [], token])
}

const RETRY_DELAY_MS = 10_000
let retryTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Invalidates the tokens of users that signed out while the server couldn't be reached, because a token stays valid
 * until then. Retries until all are invalid.
 */
export async function retryTokenInvalidations(): Promise<void> {
  clearTimeout(retryTimer)
  for (const token of getItem('openTokens') ?? []) {
    const isInvalid = await tryToInvalidateToken(token, true).catch(error => isRefusedWith(error, TOKEN_EXPIRED))
    if (isInvalid)
      setItem('openTokens', (getItem('openTokens') ?? []).filter(savedToken => savedToken !== token))
  }
  clearTimeout(retryTimer)
  if (getItem('openTokens')?.length)
    retryTimer = setTimeout(retryTokenInvalidations, RETRY_DELAY_MS)
}
