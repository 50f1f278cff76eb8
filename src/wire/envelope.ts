/** The body of every response from the main server. Only `code` 200 means success. */
export interface ApiEnvelope<T = unknown> {
  code: number
  message: string
  data: T
  /** Only in responses to a sign-in */
  token?: string
}
