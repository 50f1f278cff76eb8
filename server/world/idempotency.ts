import type { Stored } from './collection'
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'
import { defineCollection } from './collection'

interface StoredResponse extends Stored {
  key: string
  /** The user and endpoint of the request; the number of responses stored for each pair is limited. */
  of: string
  text: string
  /** Id of the record that the request created. If it was deleted since, a retry creates a new one. */
  created?: number
}

const storedResponses = defineCollection<StoredResponse>('answers')
const responsesByKey = storedResponses.index(({ key }) => key)
const responsesOf = storedResponses.index(({ of }) => of)

/**
 * Maximum number of responses stored for each endpoint, so that nobody can fill the disk: for each user, and for all
 * signed-out visitors together
 */
const MAX_STORED = { user: 20, visitors: 500 }
const MAX_REQUEST_ID_LENGTH = 64
const CIPHER = 'aes-256-ctr'
/** A constant initialization vector is safe, because every response has its own key. */
const INITIAL_VECTOR = new Uint8Array(16)

const pendingRequests = new Map<string, Promise<unknown>>()

interface CreatedRecord {
  created: () => number | undefined
  exists: (created: number) => unknown
}

/**
 * Runs `work` once for each request id. A retry gets the stored response, even days later. It runs again if the first
 * attempt has failed, or if the record that it created was deleted since. Responses may contain tokens, so each is
 * encrypted with a key derived from its request id. `work` must not await anything after changing data: a crash
 * between the change and storing the response would let a retry do it twice.
 */
export function runOnce<T>(user: number, route: string, requestId: unknown, work: () => T | Promise<T>, result?: CreatedRecord): T | Promise<T> {
  if (typeof requestId !== 'string' || !requestId || requestId.length > MAX_REQUEST_ID_LENGTH)
    return work()
  const of = `${user} ${route}`
  const hash = createHash('sha512').update(`${of} ${requestId}`).digest()
  const [key, secret] = [hash.toString('base64url', 0, 32), hash.subarray(32)]
  const stored = responsesByKey(key).at(0)
  const isGone = stored?.created !== undefined && !result?.exists(stored.created)
  if (stored && isGone)
    storedResponses.remove(stored.id)
  if (stored && !isGone) {
    const cipher = createDecipheriv(CIPHER, secret, INITIAL_VECTOR)
    return JSON.parse(cipher.update(stored.text, 'base64', 'utf8') + cipher.final('utf8'))
  }
  const pending = pendingRequests.get(key)
  if (pending)
    return pending.then(answer => answer as T, () => runOnce(user, route, requestId, work, result))

  function store(answer: T): T {
    const cipher = createCipheriv(CIPHER, secret, INITIAL_VECTOR)
    const text = cipher.update(JSON.stringify(answer), 'utf8', 'base64') + cipher.final('base64')
    storedResponses.add({ key, of, text, created: result?.created() })
    responsesOf(of).slice(0, -(user ? MAX_STORED.user : MAX_STORED.visitors)).forEach(({ id }) => storedResponses.remove(id))
    return answer
  }
  const answer = work()
  if (!(answer instanceof Promise))
    return store(answer)
  const pendingResponse = answer.then(store).finally(() => pendingRequests.delete(key))
  pendingRequests.set(key, pendingResponse)
  return pendingResponse
}
