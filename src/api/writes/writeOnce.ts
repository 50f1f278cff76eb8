import type { HttpRequest } from '../sendHttpRequest'
import type { NextStep } from './earlierAttempts'
import type { PendingWrite } from './pendingWrites'
import type { ServerAdapter, Write, WriteOptions } from './write'
import { topPage } from '@/frame/stack/stack'
import { decideWhetherToSend, withEarlierKey } from './earlierAttempts'
import { awaitInFlight, isInFlight, trackInFlight } from './inFlight'
import { createPendingWrite, findEarlierAttempts, removeEarlierAttempts } from './pendingWrites'
import { createRepeatDialogs } from './repeatDialogs'
import { sendAsPendingWrite } from './sendAsPendingWrite'

const SECRET = 'payPassword'
const textOf = (content: unknown) => JSON.stringify(content, (name, value) => name === SECRET ? undefined : value) ?? ''

/**
 * Returns what a request writes, so that a retry can be recognised. A request that only sets a state is recognised by
 * its URL, never by its data, which may contain a password.
 */
function describe({ makes, method, url, params }: WriteOptions & HttpRequest): Write {
  if (typeof makes === 'string')
    return { what: makes }
  return makes ?? { what: `${method} ${url} ${JSON.stringify(params)}`, content: '' }
}

/**
 * Sends a request with `makes` or `isDone` so that it takes effect only once, even if responses get lost. Equal
 * requests in flight are merged, and a retry uses the same idempotency key. If an earlier attempt with other content or
 * from another page has worked, the user is asked.
 */
export async function writeOnce<Result extends object>(request: WriteOptions & HttpRequest, server: ServerAdapter<Result>): Promise<Result> {
  const { makes, isDone, params, data } = request
  if (!makes && !isDone)
    return server.send()
  const { what, content = [params, data], mark = '', everyTapCounts, findExisting, firstVersionKept } = describe(request)
  const newWrite = createPendingWrite(what, textOf(content), mark, topPage()?.key)
  const dialogs = createRepeatDialogs()
  const createAttempt = () => ({ server, dialogs, newWrite, earlierAttempts: findEarlierAttempts(server.owner, newWrite), hasKey: !!makes, isDone, findExisting, firstVersionKept })

  if (everyTapCounts) {
    const attempt = createAttempt()
    return sendAsPendingWrite(attempt, withEarlierKey(newWrite, attempt.earlierAttempts))
  }
  const key = `${server.owner} ${what} ${makes ? '' : JSON.stringify(data)}`
  // With a corrected payment password, the same payment is a different request. The password is only compared here,
  // never stored.
  const contentWithPassword = JSON.stringify([content, (data as { payPassword?: string } | undefined)?.payPassword])
  let confirmedWrite: PendingWrite | undefined
  for (;;) {
    const joined = await awaitInFlight<Result>(key, contentWithPassword)
    if (joined)
      return joined
    // Several requests may have waited for the same one, and another of them has been sent first: wait for that, too.
    if (isInFlight(key))
      continue
    const attempt = createAttempt()
    const checking = confirmedWrite ? Promise.resolve<NextStep<Result>>({ write: confirmedWrite }) : decideWhetherToSend(attempt)
    const result = await trackInFlight(key, contentWithPassword, checking.then(next => next.question ? undefined : next.result ?? sendAsPendingWrite(attempt, next.write)))
    const next = await checking
    // The user is asked only now that nothing is in flight: the question may wait until its page is on top again, and
    // requests from other pages must not wait for that.
    const isRepeated = !result && await dialogs.askToRepeat(next.question!)
    if (isRepeated === undefined)
      throw server.createCancelledError()
    if (next.result)
      removeEarlierAttempts(server.owner, what)
    if (!isRepeated)
      return result ?? next.result!
    confirmedWrite = next.write
  }
}
