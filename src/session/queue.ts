let last: Promise<unknown> = Promise.resolve()

/** Signing in, out and over to another account run one after the other, never into each other. */
export function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const turn = last.then(work)
  last = turn.catch(() => {})
  return turn
}
