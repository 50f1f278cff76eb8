import type { Request } from '../send'
import type { PendingWrite } from './pendingWrites'
import type { Settled } from './settleEarlier'
import type { Server, Write, WriteOptions } from './write'
import { topPage } from '@/frame/stack/stack'
import { isInFlight, joinInFlight, trackInFlight } from './inFlight'
import { findLostAttempts, newWrite, removeLostAttempts } from './pendingWrites'
import { createQuestions } from './question'
import { sendWrite } from './sendWrite'
import { repeatEqual, settleEarlier } from './settleEarlier'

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
  const { what, content = [params, data], mark = '', everyTapCounts, findExisting, firstStands } = describe(request)
  const fresh = newWrite(what, textOf(content), mark, topPage()?.key)
  const questions = createQuestions()
  const createAttempt = () => ({ server, questions, fresh, lost: findLostAttempts(server.owner, fresh), hasKey: !!makes, isDone, findExisting, firstStands })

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
