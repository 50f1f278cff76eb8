/** Throw this to reject a request with a message that the app displays to the user. */
export class Refusal extends Error {
  static readonly EXPIRED = 401

  /** `data`: details that the app needs to continue */
  constructor(message: string, readonly code = 500, readonly data?: unknown) {
    super(message)
  }
}
