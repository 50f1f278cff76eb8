import type { Request } from './send'
import type { Moment } from '@/common/time/time'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { readMoment } from '@/common/time/time'
import { confirm } from '@/frame/overlays'
import { topPage } from '@/frame/stack'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** What a user has begun to make, send or pay, and no answer has ended yet */
    [begun: `${number}_begun`]: Begun[]
  }
}

export interface Begun {
  what: string
  number: string
  /** Tells what was sent from something else; the content itself needn't be kept. */
  content: string
  mark: string
  /** The server's time of its first try */
  at: number
  /** The run of the app that waits for its answer; nobody does when it got lost. */
  by: string
  /** Where the user was */
  page: string
}

/** An earlier try, as the next one finds it */
export interface Earlier extends Begun {
  /** The next one is the same again, from the same page: nobody wants two. */
  isMeant: boolean
}

/** What is made, sent or paid: "comment on post 7" */
export interface Making {
  what: string
  /** What makes it another one when it changes: all that is sent, if it isn't named here. Passwords are left out. */
  content?: unknown
  /** How it is known by where it shows: the text in it, or what it cost */
  mark?: string
  /** Asks whether an earlier try stands. Answers what the server would have, or nothing. */
  look?: (earlier: Earlier) => Promise<object | undefined>
}

const SECRET = 'payPassword'
/** More than anybody leaves unanswered */
const MOST = 100
/** Servers tell whole seconds. */
const ROOM_MS = 2000
const NOBODY = ''
const run = uniqueName()

function digest(text: string): string {
  let [one, other] = [0xDEADBEEF, 0x41C6CE57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36) + text.length.toString(36)
}

const digestOf = (content: unknown) => digest(JSON.stringify(content, (name, value) => name === SECRET ? undefined : value) ?? '')
const markOf = (mark: string) => digest(mark.trim())

/** The forms of those who aren't signed in hold passwords: nothing of them is written down. */
let ofVisitors: Begun[] = []
const begunBy = (owner?: number) => owner === undefined ? ofVisitors : getItem(`${owner}_begun`) ?? []

function write(owner: number | undefined, begun: Begun[]): void {
  if (owner === undefined)
    ofVisitors = begun.slice(-MOST)
  else
    setItem(`${owner}_begun`, begun.slice(-MOST))
}

/** A list or a balance shows what came of it: who wants the same now wants it once more. `what` may be its first words. */
export function shown(what: string, isIt: (begun: Begun) => boolean = () => true): void {
  const owner = useUser().user?.id
  const all = begunBy(owner)
  const left = all.filter(one => !`${one.what} `.startsWith(`${what} `) || one.by === run || !isIt(one))
  if (left.length < all.length)
    write(owner, left)
}

/** Who takes something away has seen that it was there. */
export async function gone<Answer>(what: string, taken: Promise<Answer>): Promise<Answer> {
  const answer = await taken
  shown(what)
  return answer
}

/** What a user has published, as a list tells it; not every list tells when. */
export interface Published {
  text?: string
  createTime?: Moment
}

/** It is known by this. */
export const isKnownBy = (text: string, { mark }: Begun): boolean => markOf(text) === mark
/** What the user has written is among these. One without a date may be older: it is good enough for a question. */
export const findIn = <One extends Published>(own: One[] = [], begun: Begun & Partial<Earlier>): One | undefined =>
  own.find(({ text = '', createTime = begun.isMeant === false ? begun.at : 0 }) => isKnownBy(text, begun) && readMoment(createTime) > begun.at - ROOM_MS)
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
    const isWanted = !isMeant && await confirm('刚才那次已经成功，要再来一次吗？', { confirmText: '再来一次', cancelText: '不用了', firm: true })
    write(owner, begunBy(owner).filter(one => !isLost(one)))
    if (!isWanted)
      return { ...success, ...found }
    same = undefined
  }

  const own = same ? { ...same, by: run } : fresh
  const others = () => begunBy(owner).filter(({ number }) => number !== own.number)
  const end = () => write(owner, others())
  const keep = () => write(owner, [...others(), { ...own, by: NOBODY }])
  write(owner, [...others().filter(one => same || !isLost(one)), own])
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
