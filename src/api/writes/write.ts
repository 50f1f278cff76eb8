import type { EarlierAttempt, PendingWrite } from './pendingWrites'
import type { RepeatDialogs } from './repeatDialogs'

/** Describes a request that creates, sends or pays something */
export interface Write {
  /**
   * What is written, and to whom or about what, such as "comment on post 7". Leave out what the user may correct before
   * a retry.
   */
  what: string
  /** The data that tells a retry from a new write; by default all that is sent. Passwords are left out. */
  content?: unknown
  /** The text or price by which `findExisting` recognises the created record in the server's lists */
  mark?: string
  /**
   * Looks for the record that an earlier attempt without a response has created, and returns the lost response. With a
   * `question`, the user decides whether to create a second record; with an empty one, none is created. By default, the
   * user is asked unless the new attempt is a retry: the same content, sent from the same page.
   */
  findExisting?: (earlier: EarlierAttempt) => Promise<object & { question?: string } | undefined>
  /** Message for the user when the server has kept the first version and refuses the changed one */
  firstVersionKept?: string
  /** Every tap sends another request, as with gifts: equal requests in flight aren't merged. */
  everyTapCounts?: boolean
}

export interface WriteOptions {
  makes?: string | Write
  /**
   * For requests that set a state: returns whether it is set. If an earlier response got lost, the server may refuse
   * the retry only because the first attempt has worked.
   */
  isDone?: () => Promise<boolean>
}

/** How to send a write to the main server or the shop server */
export interface ServerAdapter<Result> {
  /** The signed-in user; missing for requests without a sign-in */
  owner?: number
  /** The response to return when an earlier attempt turns out to have worked */
  success: Result
  send: (idempotencyKey?: string) => Promise<Result>
  isRefusal: (error: unknown) => boolean
  /**
   * Creates the error for a request that wasn't sent, because the user left the page before a question could be asked.
   */
  createCancelledError: () => Error
}

/** One attempt to send a write */
export interface Attempt<Result> extends Pick<Write, 'findExisting' | 'firstVersionKept'>, Pick<WriteOptions, 'isDone'> {
  server: ServerAdapter<Result>
  dialogs: RepeatDialogs
  /** The write to send, unless it repeats an earlier attempt */
  newWrite: PendingWrite
  /** Earlier attempts without a response; those with equal content first */
  earlierAttempts: EarlierAttempt[]
  /** Whether the request carries an idempotency key. Requests that only set a state can be repeated without one. */
  hasKey: boolean
}

/** Waits for a request; resolves to undefined if the server refuses it. */
export const undefinedIfRefused = <T>({ isRefusal }: ServerAdapter<unknown>, request: Promise<T>): Promise<T | undefined> =>
  request.catch(error => isRefusal(error) ? undefined : Promise.reject(error))
