import type { Moment } from '@/common/time/time'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { readMoment } from '@/common/time/time'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** Writes of a user that no answer has confirmed yet */
    [pending: `${number}_begun`]: PendingWrite[]
  }
}

/** A request that creates, sends or pays something and has no answer yet. Phones have stored these names. */
export interface PendingWrite {
  /** "comment on post 7" */
  what: string
  /** The idempotency key */
  number: string
  /** Digest of what was sent */
  content: string
  /** Digest of what lists show of it: its text or its price */
  mark: string
  /** Server time of the first attempt */
  at: number
  /** The run of the app that still waits for the answer; empty once the answer is lost */
  by: string
  /** The page that sent it */
  page: string
}

/** An earlier attempt whose answer was lost, as the next one finds it */
export interface EarlierAttempt extends PendingWrite {
  /** The next one sends the same content. */
  isSame: boolean
  /** The same content from the same page: a retry, nobody wants two. */
  isRetry: boolean
}

const MAX_PENDING = 100
/** Servers round times to whole seconds. */
const TIME_TOLERANCE_MS = 2000
const THIS_RUN = uniqueName()

export function digest(text: string): string {
  let [one, other] = [0xDEADBEEF, 0x41C6CE57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36) + text.length.toString(36)
}

const digestMark = (mark: string) => digest(mark.trim())

/** Of each user, since the storage may be full. */
const pendingBy = new Map<number | undefined, PendingWrite[]>()
const pendingOf = (owner?: number) => pendingBy.get(owner) ?? (owner === undefined ? undefined : getItem(`${owner}_begun`)) ?? []

function savePending(owner: number | undefined, pending: PendingWrite[]): void {
  const newest = pending.slice(-MAX_PENDING)
  pendingBy.set(owner, newest)
  // Forms sent without a sign-in hold passwords: nothing of them is stored.
  if (owner !== undefined)
    setItem(`${owner}_begun`, newest)
}

export const newWrite = (what: string, content: string, mark: string, pageKey?: number): PendingWrite =>
  ({ what, number: uniqueName(), content: digest(content), mark: digestMark(mark), at: serverNow(), by: THIS_RUN, page: `${THIS_RUN} ${pageKey}` })

const isLost = ({ by }: PendingWrite) => by !== THIS_RUN

/** Earlier attempts at the same thing that got no answer: first an equal one, then the newest */
export function findLostAttempts(owner: number | undefined, { what, content, page }: PendingWrite): EarlierAttempt[] {
  const lost = pendingOf(owner).filter(write => write.what === what && isLost(write)).reverse()
  return lost
    .map(write => ({ ...write, isSame: write.content === content, isRetry: write.content === content && write.page === page }))
    .sort((one, other) => Number(other.isSame) - Number(one.isSame))
}

/** Stores a write before it is sent: the app may end while it waits. */
export function waitForAnswer(owner: number | undefined, write: PendingWrite): void {
  savePending(owner, [...pendingOf(owner).filter(({ number }) => number !== write.number), { ...write, by: THIS_RUN }])
}

export function markLost(owner: number | undefined, { number }: PendingWrite): void {
  savePending(owner, pendingOf(owner).map(write => write.number === number ? { ...write, by: '' } : write))
}

/** A list that was searched for these attempts has cleared them, though the user hasn't seen it. */
export function restoreLost(owner: number | undefined, lost: EarlierAttempt[]): void {
  const others = pendingOf(owner).filter(({ number }) => lost.every(write => write.number !== number))
  if (lost.length)
    savePending(owner, [...lost.map(({ isSame, isRetry, ...write }) => write).reverse(), ...others])
}

export function removePending(owner: number | undefined, { number }: PendingWrite): void {
  savePending(owner, pendingOf(owner).filter(write => write.number !== number))
}

export function removeLostAttempts(owner: number | undefined, what: string): void {
  savePending(owner, pendingOf(owner).filter(write => write.what !== what || !isLost(write)))
}

/**
 * Forgets attempts without an answer once a list or a balance shows what came of them: the same content sent again is
 * meant anew. `what` may be its first words.
 */
export function clearPending(what: string, matches: (write: PendingWrite) => boolean = () => true): void {
  const owner = useUser().user?.id
  const pending = pendingOf(owner)
  const left = pending.filter(write => !`${write.what} `.startsWith(`${what} `) || !isLost(write) || !matches(write))
  if (left.length < pending.length)
    savePending(owner, left)
}

/** Deleting something proves that creating it worked. */
export async function clearPendingAfter<Answer>(what: string, deleting: Promise<Answer>): Promise<Answer> {
  const answer = await deleting
  clearPending(what)
  return answer
}

/** What a user has published, as a list returns it; not every list says when. */
export interface Published {
  text?: string
  createTime?: Moment
}

/** Asked where a lost attempt can't be told from something similar */
export const MAYBE_DONE = '刚才那次可能已经成功，要再来一次吗？'

export const FIRST_APPLICATION_STANDS = '刚才的申请已经提交，这次的修改没有保存'

/** For what no list shows: equal content carries the same key, changed content might be stored beside the first. */
export const askIfChanged = async ({ isSame }: EarlierAttempt) => isSame ? undefined : { question: MAYBE_DONE }

export const isSince = (time: Moment, { at }: PendingWrite): boolean => readMoment(time) > at - TIME_TOLERANCE_MS

/** Whether this text or price is what the pending write sent */
export const hasMark = (text: string, { mark }: PendingWrite): boolean => digestMark(text) === mark

/** Finds what a lost attempt has created among the user's own. One without a date may be older: good enough to ask the user. */
export const findPublished = <One extends Published>(own: One[] = [], write: PendingWrite & Partial<EarlierAttempt>): One | undefined =>
  own.find(({ text = '', createTime = write.isRetry === false ? write.at : 0 }) => hasMark(text, write) && isSince(createTime, write))
