/**
 * Counts quick taps on the same thing and reports them together: `ms` after the first tap, when something else is
 * tapped, or on `finish`.
 */
export function createTapBatcher<Thing>(ms: number, report: (thing: Thing, count: number) => void) {
  let running: { thing: Thing, count: number, timer: ReturnType<typeof setTimeout> } | undefined

  function finish(): void {
    if (!running)
      return
    const { thing, count, timer } = running
    clearTimeout(timer)
    running = undefined
    report(thing, count)
  }

  return {
    tap(thing: Thing): void {
      if (running?.thing !== thing)
        finish()
      running ??= { thing, count: 0, timer: setTimeout(finish, ms) }
      running.count++
    },
    finish,
  }
}
