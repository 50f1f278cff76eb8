import type { TimeValue } from '@/common/time/time'
import { uniqueName } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { parseTime } from '@/common/time/time'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** A user's writes that no response has confirmed yet */
    [pending: `${number}_begun`]: PendingWrite[]
  }
}

/** A request that creates, sends or pays something and has no response yet. Stored on phones: don't rename the fields. */
export interface PendingWrite {
  /** Such as "comment on post 7" */
  what: string
  /** The idempotency key */
  number: string
  /** Digest of the sent data */
  content: string
  /** Digest of what lists show of the record, its text or price */
  mark: string
  /** Server time of the first attempt */
  at: number
  /** The run of the app that is still waiting for the response; empty once it is lost */
  by: string
  /** The page from which it was sent */
  page: string
}

/** An earlier attempt whose response was lost */
export interface EarlierAttempt extends PendingWrite {
  /** The new attempt has the same content. */
  isSame: boolean
  /** The same content from the same page: a retry, which must not create a second record. */
  isRetry: boolean
}

const MAX_PENDING = 100
/** Servers round times to whole seconds. */
const TIME_TOLERANCE_MS = 2000
const THIS_RUN = uniqueName()

export function hashText(text: string): string {
  let [one, other] = [0xDEADBEEF, 0x41C6CE57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36) + text.length.toString(36)
}

const digestMark = (mark: string) => hashText(mark.trim())

/** Pending writes by user. Also kept in memory, because the storage may be full. */
const pendingBy = new Map<number | undefined, PendingWrite[]>()
const pendingOf = (owner?: number) => pendingBy.get(owner) ?? (owner === undefined ? undefined : getItem(`${owner}_begun`)) ?? []

function savePending(owner: number | undefined, pending: PendingWrite[]): void {
  const newest = pending.slice(-MAX_PENDING)
  pendingBy.set(owner, newest)
  // Forms sent without a sign-in hold passwords: nothing of them is stored.
  if (owner !== undefined)
    setItem(`${owner}_begun`, newest)
}

export const createPendingWrite = (what: string, content: string, mark: string, pageKey?: number): PendingWrite =>
  ({ what, number: uniqueName(), content: hashText(content), mark: digestMark(mark), at: serverNow(), by: THIS_RUN, page: `${THIS_RUN} ${pageKey}` })

const isLost = ({ by }: PendingWrite) => by !== THIS_RUN

/** Earlier attempts that got no response; those with equal content first, then the newest */
export function findLostAttempts(owner: number | undefined, { what, content, page }: PendingWrite): EarlierAttempt[] {
  const lost = pendingOf(owner).filter(write => write.what === what && isLost(write)).reverse()
  return lost
    .map(write => ({ ...write, isSame: write.content === content, isRetry: write.content === content && write.page === page }))
    .sort((one, other) => Number(other.isSame) - Number(one.isSame))
}

/** Saves a write before it is sent, because the app may be closed before the response. */
export function savePendingWrite(owner: number | undefined, write: PendingWrite): void {
  savePending(owner, [...pendingOf(owner).filter(({ number }) => number !== write.number), { ...write, by: THIS_RUN }])
}

export function markLost(owner: number | undefined, { number }: PendingWrite): void {
  savePending(owner, pendingOf(owner).map(write => write.number === number ? { ...write, by: '' } : write))
}

/** Restores lost attempts that `findExisting` has cleared by fetching a list, which the user hasn't seen. */
export function restoreLostAttempts(owner: number | undefined, lost: EarlierAttempt[]): void {
  const others = pendingOf(owner).filter(({ number }) => lost.every(write => write.number !== number))
  if (lost.length)
    savePending(owner, [...lost.map(({ isSame, isRetry, ...write }) => write).reverse(), ...others])
}

export function removePendingWrite(owner: number | undefined, { number }: PendingWrite): void {
  savePending(owner, pendingOf(owner).filter(write => write.number !== number))
}

export function removeLostAttempts(owner: number | undefined, what: string): void {
  savePending(owner, pendingOf(owner).filter(write => write.what !== what || !isLost(write)))
}

/**
 * Drops unanswered attempts whose outcome the user can now see, so that sending the same content again counts as new.
 * `what` may be just the beginning.
 */
export function clearPending(what: string, matches: (write: PendingWrite) => boolean = () => true): void {
  const owner = useUser().user?.id
  const pending = pendingOf(owner)
  const left = pending.filter(write => !`${write.what} `.startsWith(`${what} `) || !isLost(write) || !matches(write))
  if (left.length < pending.length)
    savePending(owner, left)
}

/** Deleting an item proves that creating it worked, so its pending write is dropped. */
export async function clearPendingAfter<Answer>(what: string, deleting: Promise<Answer>): Promise<Answer> {
  const answer = await deleting
  clearPending(what)
  return answer
}

/** A record of the user as returned by a list; some lists have no times. */
export interface Published {
  text?: string
  createTime?: TimeValue
}

/** Asked when a lost attempt can't be told from a similar record */
export const MAYBE_DONE = '刚才那次可能已经成功，要再来一次吗？'

export const FIRST_APPLICATION_KEPT = '刚才的申请已经提交，这次的修改没有保存'

/** For writes whose result no list shows: equal content is retried with the same key; for changed content, the user is asked. */
export const askIfChanged = async ({ isSame }: EarlierAttempt) => isSame ? undefined : { question: MAYBE_DONE }

export const isAfterWrite = (time: TimeValue, { at }: PendingWrite): boolean => parseTime(time) > at - TIME_TOLERANCE_MS

/** Whether this text or price belongs to the pending write */
export const matchesPendingWrite = (text: string, { mark }: PendingWrite): boolean => digestMark(text) === mark

/**
 * Finds what a lost attempt has created among the user's records. Without a date, it may be an older one, so the user
 * is asked.
 */
export const findRecordCreatedBy = <One extends Published>(own: One[] = [], write: PendingWrite & Partial<EarlierAttempt>): One | undefined =>
  own.find(({ text = '', createTime = write.isRetry === false ? write.at : 0 }) => matchesPendingWrite(text, write) && isAfterWrite(createTime, write))
