import type { Begun, Earlier } from './begun'
import type { Request } from './send'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { confirm } from '@/frame/overlays'
import { topPage } from '@/frame/stack/stack'
import { begunBy, digest, keepBegun, markOf, run } from './begun'

/** What is made, sent or paid: "comment on post 7" */
export interface Making {
  what: string
  /** What makes it another one when it changes: all that is sent, if it isn't named here. Passwords are left out. */
  content?: unknown
  /** How it is known by where it shows: the text in it, or what it cost */
  mark?: string
  /** Asks whether an earlier try stands. Answers what the server would have, or nothing; where that isn't certain, what to ask the user. */
  look?: (earlier: Earlier) => Promise<object & { question?: string } | undefined>
}

const SECRET = 'payPassword'
const NOBODY = ''
const digestOf = (content: unknown) => digest(JSON.stringify(content, (name, value) => name === SECRET ? undefined : value) ?? '')

export interface Wish {
  makes?: string | Making
  /** Sets how something is: says whether it is so. A refusal that follows on a lost answer may mean just that. */
  isDone?: () => Promise<boolean>
}

/** How a server is asked */
interface Way<Answer> {
  /** Missing for who isn't signed in */
  owner?: number
  success: Answer
  ask: (number?: string) => Promise<Answer>
  isRefusal: (error: unknown) => boolean
}

/** Answers nothing when the server says no. */
const unlessRefused = async <T>(asked: Promise<T>, isRefusal: (error: unknown) => boolean): Promise<T | undefined> =>
  asked.catch(error => isRefusal(error) ? undefined : Promise.reject(error))

/**
 * Answers get lost. What is made, sent or paid has a number, kept until it is known what came of it. The next try of the
 * same thing goes under the same number, so that the server can tell that it was done; when something was changed, or the
 * first one may have been seen, the user is asked whether he wants both.
 */
export async function once<Answer extends object>({ makes, isDone, method, url, params, data }: Wish & Request, { owner, success, ask, isRefusal }: Way<Answer>): Promise<Answer> {
  if (!makes && !isDone)
    return ask()
  const { what, content = [params, data], mark = '', look }: Making = typeof makes === 'string'
    ? { what: makes }
    : makes ?? { what: `${method} ${url} ${JSON.stringify(params)}`, content: '' }
  const fresh: Begun = { what, number: uniqueName(), content: digestOf(content), mark: markOf(mark), at: serverNow(), by: run, page: `${run} ${topPage()?.key}` }
  const isLost = (one: Begun) => one.what === what && one.by !== run
  const lost = begunBy(owner).filter(isLost)
  let same = lost.find(one => one.content === fresh.content)
  const earlier = same ?? lost.at(-1)
  const isMeant = same?.page === fresh.page
  const found = earlier && look && await unlessRefused(look({ ...earlier, isMeant }), isRefusal)
  if (found) {
    const { question = isMeant ? '' : '刚才那次已经成功，要再来一次吗？', ...answer } = found
    const isWanted = question && await confirm(question, { confirmText: '再来一次', cancelText: '不用了', firm: true })
    keepBegun(owner, begunBy(owner).filter(one => !isLost(one)))
    if (!isWanted)
      return { ...success, ...answer }
    // Nobody wants two: a server that knows the number makes sure of one.
    if (!isMeant)
      same = undefined
  }

  const own = same ? { ...same, by: run } : fresh
  const others = () => begunBy(owner).filter(({ number }) => number !== own.number)
  const end = () => keepBegun(owner, others())
  const keep = () => keepBegun(owner, [...others(), { ...own, by: NOBODY }])
  keepBegun(owner, [...others().filter(one => same || !isLost(one)), own])
  try {
    const answer = await ask(makes && own.number)
    end()
    return answer
  }
  catch (error) {
    keep()
    if (!isRefusal(error))
      throw error
    const isSo = earlier && isDone && await unlessRefused(isDone(), isRefusal)
    if (isSo || !same || !makes)
      end()
    if (isSo)
      return success
    throw error
  }
}
