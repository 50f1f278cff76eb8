/** Durations of one, two and three frames at 60 Hz, with some tolerance */
const [ONE_MS, TWO_MS, THREE_MS] = [22, 42, 59]
/** Pauses between frames longer than this are ignored, because they say nothing about the phone's speed. */
const MAX_FRAME_MS = 500

const [MIN_ROWS, MAX_ROWS] = [1, 5]
/** Number of rows by which the budget grows after each frame that was on time */
const GROWTH = 0.1

/** Rows per frame. The initial value suits current phones; slow phones reduce it with their first late frame. */
let budget = 2

/**
 * Limits how many rows are rendered per frame, depending on how quickly the previous frames were finished. On slow
 * phones, reacting to touches comes first.
 */
export function useRowBudgetPerFrame() {
  let last = 0
  let remaining = 0
  /** Returns how many of the requested rows may be rendered in this frame. */
  return (requested: number): number => {
    const now = Number(document.timeline.currentTime)
    if (now !== last) {
      const took = now - last
      if (took < MAX_FRAME_MS)
        budget = Math.min(MAX_ROWS, Math.max(MIN_ROWS, took < ONE_MS ? budget + GROWTH : took > TWO_MS ? budget - 1 : budget))
      remaining = took > THREE_MS && took < MAX_FRAME_MS ? 0 : Math.floor(budget)
      last = now
    }
    const given = Math.min(remaining, requested)
    remaining -= given
    return given
  }
}
