import type { TimeValue } from '@/common/time/time'
import { createRandomId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { parseTimeOrNow } from '@/common/time/time'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** A user's writes that no response has confirmed yet */
    [pending: `${number}_begun`]: PendingWrite[]
  }
}

/**
 * A request that creates, sends or pays something and has no response yet. Stored on phones: don't rename the fields.
 */
export interface PendingWrite {
  /** What is written, such as "comment on post 7" */
  what: string
  /** The idempotency key */
  number: string
  /** Hash of the sent data */
  content: string
  /** Hash of the text or price by which the created record can be recognised in the server's lists */
  mark: string
  /** Server time of the first attempt */
  at: number
  /** The run of the app that is waiting for the response; empty once the response is lost */
  by: string
  /** The page from which the write was sent: its key and the run of the app, because every run counts the keys anew */
  page: string
}

/** An earlier attempt whose response was lost */
export interface EarlierAttempt extends PendingWrite {
  /** Whether the new attempt has the same content */
  isSame: boolean
  /**
   * Whether the new attempt has the same content and comes from the same page. Then it is a retry, which must not
   * create a second record.
   */
  isRetry: boolean
}

const MAX_PENDING = 100
/** Tolerance for comparing times, because servers round them to whole seconds */
const TIME_TOLERANCE_MS = 2000
const THIS_RUN = createRandomId()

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
const pendingWritesByUser = new Map<number | undefined, PendingWrite[]>()
const pendingWritesOf = (owner?: number) => pendingWritesByUser.get(owner) ?? (owner === undefined ? undefined : getItem(`${owner}_begun`)) ?? []

function storePendingWrites(owner: number | undefined, pending: PendingWrite[]): void {
  const newest = pending.slice(-MAX_PENDING)
  pendingWritesByUser.set(owner, newest)
  // Writes without a signed-in user, such as registrations, contain passwords: they stay in memory.
  if (owner !== undefined)
    setItem(`${owner}_begun`, newest)
}

/** Creates the record of a write without saving it; `savePendingWrite` does that. */
export const createPendingWrite = (what: string, content: string, mark: string, pageKey?: number): PendingWrite =>
  ({ what, number: createRandomId(), content: hashText(content), mark: digestMark(mark), at: serverNow(), by: THIS_RUN, page: `${THIS_RUN} ${pageKey}` })

const isResponseLost = ({ by }: PendingWrite) => by !== THIS_RUN

/**
 * Returns the earlier attempts at a write whose response got lost: first those with equal content, then the others,
 * each newest first.
 */
export function findEarlierAttempts(owner: number | undefined, { what, content, page }: PendingWrite): EarlierAttempt[] {
  const lost = pendingWritesOf(owner).filter(write => write.what === what && isResponseLost(write)).reverse()
  return lost
    .map(write => ({ ...write, isSame: write.content === content, isRetry: write.content === content && write.page === page }))
    .sort((one, other) => Number(other.isSame) - Number(one.isSame))
}

/** Saves a write before it is sent, because the app may be closed before the response. */
export function savePendingWrite(owner: number | undefined, write: PendingWrite): void {
  storePendingWrites(owner, [...pendingWritesOf(owner).filter(({ number }) => number !== write.number), { ...write, by: THIS_RUN }])
}

export function markResponseLost(owner: number | undefined, { number }: PendingWrite): void {
  storePendingWrites(owner, pendingWritesOf(owner).map(write => write.number === number ? { ...write, by: '' } : write))
}

/**
 * Saves earlier attempts again after `findExisting`. Fetching a list of records forgets the attempts to create them,
 * because the user usually sees the list; `findExisting` fetches lists without showing them.
 */
export function putBackEarlierAttempts(owner: number | undefined, lost: EarlierAttempt[]): void {
  const others = pendingWritesOf(owner).filter(({ number }) => lost.every(write => write.number !== number))
  if (lost.length)
    storePendingWrites(owner, [...lost.map(({ isSame, isRetry, ...write }) => write).reverse(), ...others])
}

export function removePendingWrite(owner: number | undefined, { number }: PendingWrite): void {
  storePendingWrites(owner, pendingWritesOf(owner).filter(write => write.number !== number))
}

export function removeEarlierAttempts(owner: number | undefined, what: string): void {
  storePendingWrites(owner, pendingWritesOf(owner).filter(write => write.what !== what || !isResponseLost(write)))
}

/**
 * Forgets earlier attempts without a response once their outcome is settled, usually because the user can now see it.
 * Sending the same content again then counts as new, not as a retry. `what` may be just the first words: "reply" also
 * clears "reply below 7".
 */
export function forgetAttempts(what: string, matches: (write: PendingWrite) => boolean = () => true): void {
  const owner = useUser().user?.id
  const pending = pendingWritesOf(owner)
  const left = pending.filter(write => !`${write.what} `.startsWith(`${what} `) || !isResponseLost(write) || !matches(write))
  if (left.length < pending.length)
    storePendingWrites(owner, left)
}

/**
 * Waits for the deletion of an item, then forgets earlier attempts to create such items: the user has seen that
 * creating it worked.
 */
export async function forgetAttemptsAfterDeletion<Answer>(what: string, deleting: Promise<Answer>): Promise<Answer> {
  const answer = await deleting
  forgetAttempts(what)
  return answer
}

/** One of the user's records, as a list from the server returns it; some lists have no times */
export interface ListedRecord {
  text?: string
  createTime?: TimeValue
}

/** The text of the question whether to send a write again, although an earlier attempt may have worked */
export const MAYBE_DONE_QUESTION = '刚才那次可能已经成功，要再来一次吗？'

export const FIRST_APPLICATION_KEPT = '刚才的申请已经提交，这次的修改没有保存'

/** After this time, changed content is more likely a new wish than a correction. */
const CORRECTION_PERIOD_MS = 10 * 60_000

/**
 * The `findExisting` for writes whose result no list shows. Equal content is sent again with the same idempotency key;
 * before sending content that was changed soon after, the user is asked.
 */
export const questionIfContentChanged = async ({ isSame, at }: EarlierAttempt) =>
  isSame || serverNow() > at + CORRECTION_PERIOD_MS ? undefined : { question: MAYBE_DONE_QUESTION }

/**
 * Whether a record was created after the write was first sent. Some servers' records have no time; those never count.
 */
export const isAfterWrite = (time: TimeValue, { at }: PendingWrite): boolean => !!time && parseTimeOrNow(time) > at - TIME_TOLERANCE_MS

/** Whether a record with this text or price may have been created by the pending write */
export const matchesSentText = (text: string, { mark }: PendingWrite): boolean => digestMark(text) === mark

/**
 * Finds the record that an earlier attempt has created, in a list of the user's own records. A record without a time
 * may be older than the attempt. So it doesn't count on a retry, which would then not be sent. Before other writes it
 * does, because the user is asked whether to create another record.
 */
export const findCreatedRecordIn = <One extends ListedRecord>(ownRecords: One[] = [], write: PendingWrite & Partial<EarlierAttempt>): One | undefined =>
  ownRecords.find(({ text = '', createTime }) => matchesSentText(text, write) && isAfterWrite(createTime || (write.isRetry === false ? write.at : 0), write))
