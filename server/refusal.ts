/** A request that can't be granted; the user reads why. */
export class Refusal extends Error {
  static readonly EXPIRED = 401

  constructor(message: string, readonly code = 500) {
    super(message)
  }
}
