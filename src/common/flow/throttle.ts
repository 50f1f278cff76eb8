type Work<Given extends unknown[]> = (...given: Given) => unknown

/** Mode 1 runs the first call at once and drops others during the wait. Mode 2 runs once per wait, at its end. */
export function throttle<Given extends unknown[]>(work: Work<Given>, wait = 1000, mode: 1 | 2 = 1): (...given: Given) => void {
  let last = -Infinity
  let armed: ReturnType<typeof setTimeout> | undefined
  return (...given) => {
    if (mode === 1) {
      const now = performance.now()
      if (now - last <= wait)
        return
      last = now
      work(...given)
    }
    else {
      armed ??= setTimeout(() => {
        armed = undefined
        work(...given)
      }, wait)
    }
  }
}

/** Runs only the first call of a series. The series ends when `wait` has passed without a call. */
export function debounce<Given extends unknown[]>(work: Work<Given>, wait: number): (...given: Given) => void {
  let quiet: ReturnType<typeof setTimeout> | undefined
  return (...given) => {
    const first = quiet === undefined
    clearTimeout(quiet)
    quiet = setTimeout(() => quiet = undefined, wait)
    if (first)
      work(...given)
  }
}
