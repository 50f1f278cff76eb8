/** The JSON body of every response from the main server. Any `code` other than 200 is an error. */
export interface ApiEnvelope<T = unknown> {
  code: number
  message: string
  data: T
  /** The token of the new session; only in responses to a sign-in or a registration */
  token?: string
}
