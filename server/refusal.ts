/** A request that can't be granted; the user reads why. */
export class Refusal extends Error {
  static readonly EXPIRED = 401

  /** `data`: what the app needs to go on */
  constructor(message: string, readonly code = 500, readonly data?: unknown) {
    super(message)
  }
}
