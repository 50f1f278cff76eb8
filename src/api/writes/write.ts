import type { EarlierAttempt, PendingWrite } from './pendingWrites'
import type { Questions } from './question'

/** Something that is created, sent or paid */
export interface Write {
  /** "comment on post 7" */
  what: string
  /** What makes it another one when it changes: all that is sent, unless named here. Passwords are left out. */
  content?: unknown
  /** What lists show of it: its text or its price */
  mark?: string
  /**
   * Looks for what a lost attempt has created. Returns what the server would have answered, or nothing. `question` asks
   * the user whether it is wanted again: by default unless it is a retry, never when empty.
   */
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

/** One tap on something that must have its effect once */
export interface Attempt<Answer> extends Pick<Write, 'findExisting' | 'firstStands'>, Pick<WriteOptions, 'isDone'> {
  server: Server<Answer>
  questions: Questions
  /** To be sent unless an earlier attempt is repeated */
  fresh: PendingWrite
  /** Earlier attempts without an answer: an equal one first */
  lost: EarlierAttempt[]
  /** States are set without a key: setting one twice does no harm. */
  hasKey: boolean
}

/** Returns nothing when the server refuses. */
export const unlessRefused = <T>({ isRefusal }: Server<unknown>, asked: Promise<T>): Promise<T | undefined> =>
  asked.catch(error => isRefusal(error) ? undefined : Promise.reject(error))
