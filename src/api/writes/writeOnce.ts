import type { Request } from '../send'
import type { EarlierAttempt, PendingWrite } from './pendingWrites'
import { topPage } from '@/frame/stack/stack'
import { isInFlight, joinInFlight, trackInFlight } from './inFlight'
import { findLostAttempts, markLost, newWrite, removeLostAttempts, removePending, waitForAnswer } from './pendingWrites'
import { createQuestions, DONE_BEFORE } from './question'

/** Something that is created, sent or paid */
export interface Write {
  /** "comment on post 7" */
  what: string
  /** What makes it another one when it changes: all that is sent, unless named here. Passwords are left out. */
  content?: unknown
  /** What lists show of it: its text or its price */
  mark?: string
  /** Looks for what a lost attempt has created. Returns what the server would have answered, or nothing. `question` asks the user whether it is wanted again: by default unless it is a retry, never when empty. */
  findExisting?: (earlier: EarlierAttempt) => Promise<object & { question?: string } | undefined>
  /** Said when the version of a lost attempt stands and the server refuses a changed one */
  firstStands?: string
  /** Equal ones are meant as many, as with gifts: none joins or waits for another. */
  everyTapCounts?: boolean
}

export interface WriteOptions {
  makes?: string | Write
  /** For what sets a state: whether it is set. After a lost answer a refusal may mean just that. */
  isDone?: () => Promise<boolean>
}

/** The server that a request goes to */
export interface Server<Answer> {
  /** Missing for requests without a sign-in */
  owner?: number
  success: Answer
  ask: (idempotencyKey?: string) => Promise<Answer>
  isRefusal: (error: unknown) => boolean
  /** Thrown when the user has gone back before a question could be asked */
  cancelled: () => Error
}

const SECRET = 'payPassword'
const textOf = (content: unknown) => JSON.stringify(content, (name, value) => name === SECRET ? undefined : value) ?? ''

/** A state that is set has no name of its own: it is known by its address, and never by what may hold a password. */
function describe({ makes, method, url, params }: WriteOptions & Request): Write {
  if (typeof makes === 'string')
    return { what: makes }
  return makes ?? { what: `${method} ${url} ${JSON.stringify(params)}`, content: '' }
}

/**
 * Sends a request that must have its effect once, though answers are slow or get lost. An equal request in flight is
 * joined. After a lost answer the next attempt carries the same idempotency key; where that can't be enough, because the
 * content has changed or the user may have seen that the first one worked, the user is asked.
 */
export async function writeOnce<Answer extends object>(request: WriteOptions & Request, server: Server<Answer>): Promise<Answer> {
  const { makes, isDone, params, data } = request
  if (!makes && !isDone)
    return server.ask()
  const { owner, isRefusal } = server
  const { what, content = [params, data], mark = '', findExisting, firstStands, everyTapCounts } = describe(request)
  const fresh = newWrite(what, textOf(content), mark, topPage()?.key)
  const questions = createQuestions()
  const unlessRefused = <T>(asked: Promise<T>) => asked.catch(error => isRefusal(error) ? undefined : Promise.reject(error))

  /** The same content again goes under the key of its first attempt. */
  function retryOf(lost: EarlierAttempt[]): PendingWrite {
    const same = lost.find(({ isSame }) => isSame)
    return same ? { ...fresh, number: same.number, at: same.at, page: same.page } : fresh
  }

  async function findFirst(lost: EarlierAttempt[]) {
    for (const earlier of findExisting ? lost : []) {
      const existing = await unlessRefused(findExisting!(earlier))
      if (existing)
        return { earlier, existing }
    }
  }

  /** What an earlier attempt has created, unless the user wants another; otherwise the write to send. */
  async function settleEarlier(lost: EarlierAttempt[]): Promise<{ answer: Answer } | { own: PendingWrite }> {
    const found = await findFirst(lost)
    if (!found)
      return { own: retryOf(lost) }
    const { earlier: { isRetry }, existing } = found
    const { question = isRetry ? '' : DONE_BEFORE, ...answer } = existing
    const isWanted = !!question && await questions.askToRepeat(question)
    if (isWanted === undefined)
      throw server.cancelled()
    removeLostAttempts(owner, what)
    if (!isWanted)
      return { answer: { ...server.success, ...answer } }
    // Nobody wants two of a retry: its old key lets the server make sure of one.
    return { own: isRetry ? retryOf(lost) : fresh }
  }

  async function sendWrite(own: PendingWrite, lost: EarlierAttempt[]): Promise<Answer> {
    waitForAnswer(owner, own)
    try {
      const answer = await server.ask(makes && own.number)
      removePending(owner, own)
      removeLostAttempts(owner, what)
      return answer
    }
    catch (error) {
      markLost(owner, own)
      if (!isRefusal(error))
        throw error
      const isSet = lost.length > 0 && isDone && await unlessRefused(isDone())
      // A refused retry says nothing of the attempt before it.
      if (own.number === fresh.number || !makes)
        removePending(owner, own)
      if (!isSet)
        throw error
      removeLostAttempts(owner, what)
      if (firstStands && !lost.every(({ isSame }) => isSame))
        await questions.tell(firstStands)
      return server.success
    }
  }

  if (everyTapCounts) {
    const lost = findLostAttempts(owner, fresh)
    return sendWrite(retryOf(lost), lost)
  }
  const key = `${owner} ${what} ${makes ? '' : JSON.stringify(data)}`
  const inFlightContent = JSON.stringify([content, (data as { payPassword?: string })?.payPassword])
  for (;;) {
    const joined = await joinInFlight<Answer>(key, inFlightContent)
    if (joined)
      return joined
    const lost = findLostAttempts(owner, fresh)
    const settled = await settleEarlier(lost)
    if ('answer' in settled)
      return settled.answer
    // Another tap may have been quicker while the server or the user was asked.
    if (!isInFlight(key))
      return trackInFlight(key, inFlightContent, sendWrite(settled.own, lost))
  }
}
