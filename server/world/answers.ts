import type { Stored } from './collection'
import { createCipheriv, createDecipheriv, createHash } from 'node:crypto'
import { collection } from './collection'

interface Answer extends Stored {
  key: string
  /** Who asked which route */
  of: string
  text: string
  /** Id of what the request has created, where it can be deleted */
  created?: number
}

const answers = collection<Answer>('answers')
const answersBy = answers.index(({ key }) => key)
const answersOf = answers.index(({ of }) => of)

/** Of each route; nobody can fill the world with them. Those who aren't signed in share theirs. */
const MOST = { user: 20, visitors: 500 }
const LONGEST_NUMBER = 64
const CIPHER = 'aes-256-ctr'
/** No two answers have the same key. */
const START = new Uint8Array(16)

const underWay = new Map<string, Promise<unknown>>()

interface Result {
  created: () => number | undefined
  exists: (created: number) => unknown
}

/**
 * What is made, sent or paid has a number. Asked for again under it, because its answer got lost, it gets the first
 * success and isn't done a second time, for days if need be. After a refusal nothing was done: it is tried anew. So is
 * what has been deleted since, on whatever device.
 * An answer may hold a token: only who knows its number can read it. `work` is done in one go with what is kept of it.
 */
export function once<T>(user: number, route: string, number: unknown, work: () => T | Promise<T>, result?: Result): T | Promise<T> {
  if (typeof number !== 'string' || !number || number.length > LONGEST_NUMBER)
    return work()
  const of = `${user} ${route}`
  const hash = createHash('sha512').update(`${of} ${number}`).digest()
  const [key, secret] = [hash.toString('base64url', 0, 32), hash.subarray(32)]
  const known = answersBy(key).at(0)
  const isGone = known?.created !== undefined && !result?.exists(known.created)
  if (known && isGone)
    answers.remove(known.id)
  if (known && !isGone) {
    const cipher = createDecipheriv(CIPHER, secret, START)
    return JSON.parse(cipher.update(known.text, 'base64', 'utf8') + cipher.final('utf8'))
  }
  const first = underWay.get(key)
  if (first)
    return first.then(answer => answer as T, () => once(user, route, number, work, result))

  function keep(answer: T): T {
    const cipher = createCipheriv(CIPHER, secret, START)
    const text = cipher.update(JSON.stringify(answer), 'utf8', 'base64') + cipher.final('base64')
    answers.add({ key, of, text, created: result?.created() })
    answersOf(of).slice(0, -(user ? MOST.user : MOST.visitors)).forEach(({ id }) => answers.remove(id))
    return answer
  }
  const answer = work()
  if (!(answer instanceof Promise))
    return keep(answer)
  const kept = answer.then(keep).finally(() => underWay.delete(key))
  underWay.set(key, kept)
  return kept
}
