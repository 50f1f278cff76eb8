import type { HttpRequest } from '../send'
import type { PendingWrite } from './pendingWrites'
import type { Settled } from './settleEarlier'
import type { Server, Write, WriteOptions } from './write'
import { topPage } from '@/frame/stack/stack'
import { isInFlight, joinInFlight, trackInFlight } from './inFlight'
import { findLostAttempts, newWrite, removeLostAttempts } from './pendingWrites'
import { createRepeatDialogs } from './question'
import { sendWrite } from './sendWrite'
import { repeatEqual, settleEarlier } from './settleEarlier'

const SECRET = 'payPassword'
const textOf = (content: unknown) => JSON.stringify(content, (name, value) => name === SECRET ? undefined : value) ?? ''

/** Requests that only set a state are identified by their URL, never by data that may contain a password. */
function describe({ makes, method, url, params }: WriteOptions & HttpRequest): Write {
  if (typeof makes === 'string')
    return { what: makes }
  return makes ?? { what: `${method} ${url} ${JSON.stringify(params)}`, content: '' }
}

/**
 * Sends a request so that it takes effect only once, even if responses get lost. Equal requests in flight are merged. A
 * retry uses the same idempotency key; if the content has changed, or the user may have seen that the first attempt
 * worked, the user is asked.
 */
export async function writeOnce<Answer extends object>(request: WriteOptions & HttpRequest, server: Server<Answer>): Promise<Answer> {
  const { makes, isDone, params, data } = request
  if (!makes && !isDone)
    return server.ask()
  const { what, content = [params, data], mark = '', everyTapCounts, findExisting, firstStands } = describe(request)
  const newAttempt = newWrite(what, textOf(content), mark, topPage()?.key)
  const questions = createRepeatDialogs()
  const createAttempt = () => ({ server, questions, fresh: newAttempt, lost: findLostAttempts(server.owner, newAttempt), hasKey: !!makes, isDone, findExisting, firstStands })

  if (everyTapCounts) {
    const attempt = createAttempt()
    return sendWrite(attempt, repeatEqual(attempt))
  }
  const key = `${server.owner} ${what} ${makes ? '' : JSON.stringify(data)}`
  // A corrected password makes another request, though it is stored nowhere.
  const sent = JSON.stringify([content, (data as { payPassword?: string } | undefined)?.payPassword])
  let chosen: PendingWrite | undefined
  for (;;) {
    const joined = await joinInFlight<Answer>(key, sent)
    if (joined)
      return joined
    // Several changed requests may have waited for the same answer.
    if (isInFlight(key))
      continue
    const attempt = createAttempt()
    const settling = chosen ? Promise.resolve<Settled<Answer>>({ write: chosen }) : settleEarlier(attempt)
    const answer = await trackInFlight(key, sent, settling.then(({ question, answer, write }) => question ? undefined : answer ?? sendWrite(attempt, write)))
    const settled = await settling
    // The user is asked while nothing is in flight: the question may wait for its page, and other pages go on.
    const isWanted = !answer && await questions.askToRepeat(settled.question!)
    if (isWanted === undefined)
      throw server.cancelled()
    if (settled.answer)
      removeLostAttempts(server.owner, what)
    if (!isWanted)
      return answer ?? settled.answer!
    chosen = settled.write
  }
}
