type Work<Given extends unknown[]> = (...given: Given) => unknown

/** 1: the first call runs at once and the ones within the wait are dropped; 2: one run a wait, at its end. */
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

/** A burst of calls runs once, at its first one; the burst ends when the wait passes without a call. */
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
