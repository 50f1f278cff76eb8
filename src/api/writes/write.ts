import type { EarlierAttempt, PendingWrite } from './pendingWrites'
import type { RepeatDialogs } from './repeatDialogs'

/** Describes a request that creates, sends or pays something */
export interface Write {
  /** Such as "comment on post 7" */
  what: string
  /** The data that tells a retry from a new write; by default all that is sent. Passwords are left out. */
  content?: unknown
  /** The text or price by which lists show the created record */
  mark?: string
  /**
   * Looks for the record that an earlier attempt without a response has created. Returns the response that was lost, or
   * undefined. `question` asks whether to create another one; by default a retry asks nothing, and neither does an empty
   * text.
   */
  findExisting?: (earlier: EarlierAttempt) => Promise<object & { question?: string } | undefined>
  /** Shown when the server has kept the first version and refuses the changed one */
  firstVersionKept?: string
  /** Each tap sends another one, as with gifts: equal requests aren't merged. */
  everyTapCounts?: boolean
}

export interface WriteOptions {
  makes?: string | Write
  /**
   * For requests that set a state: returns whether it is set. If an earlier response got lost, the server may refuse the
   * retry only because the first attempt has worked.
   */
  isDone?: () => Promise<boolean>
}

/** The server that a request goes to */
export interface Server<Result> {
  /** The signed-in user; missing for requests without a sign-in */
  owner?: number
  /** The response to return when an earlier attempt turns out to have worked */
  success: Result
  send: (idempotencyKey?: string) => Promise<Result>
  isRefusal: (error: unknown) => boolean
  /** Creates the error for a user who has left the page before a question could be asked. */
  cancelled: () => Error
}

/** One attempt to send a write */
export interface Attempt<Result> extends Pick<Write, 'findExisting' | 'firstVersionKept'>, Pick<WriteOptions, 'isDone'> {
  server: Server<Result>
  dialogs: RepeatDialogs
  /** Sent unless an earlier attempt is retried */
  newWrite: PendingWrite
  /** Earlier attempts without a response; those with equal content first */
  lostAttempts: EarlierAttempt[]
  /** False for requests that only set a state: repeating them does no harm. */
  hasKey: boolean
}

/** Resolves to undefined when the server refuses. */
export const undefinedIfRefused = <T>({ isRefusal }: Server<unknown>, request: Promise<T>): Promise<T | undefined> =>
  request.catch(error => isRefusal(error) ? undefined : Promise.reject(error))
