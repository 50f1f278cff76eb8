/**
 * Counts quick taps on the same thing and hands them over together: when the time since the first has passed, at once
 * when another thing is tapped, or when asked.
 */
export function countTaps<Thing>(ms: number, hand: (thing: Thing, count: number) => void) {
  let running: { thing: Thing, count: number, timer: ReturnType<typeof setTimeout> } | undefined

  function finish(): void {
    if (!running)
      return
    const { thing, count, timer } = running
    clearTimeout(timer)
    running = undefined
    hand(thing, count)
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
