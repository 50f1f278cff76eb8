/** The body of every reply of the main server; only `code` 200 is success. */
export interface ApiEnvelope<T = unknown> {
  code: number
  message: string
  data: T
  /** Replies to a sign-in only */
  token?: string
}
