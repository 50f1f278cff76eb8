type Work<Given extends unknown[]> = (...given: Given) => unknown

/**
 * Limits how often `work` runs. Mode 1 runs the first call at once and drops others for `wait` ms. Mode 2 runs the
 * first call after `wait` ms and drops others until then.
 */
export function throttle<Given extends unknown[]>(work: Work<Given>, wait = 1000, mode: 1 | 2 = 1): (...given: Given) => void {
  let lastRunAt = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...given) => {
    if (mode === 1) {
      const now = performance.now()
      if (now - lastRunAt <= wait)
        return
      lastRunAt = now
      work(...given)
    }
    else {
      timer ??= setTimeout(() => {
        timer = undefined
        work(...given)
      }, wait)
    }
  }
}

/** Runs only the first call of a series. The series ends after `wait` ms without a call. */
export function debounce<Given extends unknown[]>(work: Work<Given>, wait: number): (...given: Given) => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  return (...given) => {
    const first = timer === undefined
    clearTimeout(timer)
    timer = setTimeout(() => timer = undefined, wait)
    if (first)
      work(...given)
  }
}
