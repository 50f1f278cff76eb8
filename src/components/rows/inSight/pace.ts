/** Frames of a screen that shows sixty a second: one, two and three of them, with room for its clock */
const [ONE_MS, TWO_MS, THREE_MS] = [22, 42, 59]
/** After a longer pause nothing is known of the phone. */
const PAUSE_MS = 500

const [FEWEST, MOST] = [1, 5]
/** So much is dared again after each frame that came in time. */
const STEP = 0.1

/** What phones of today draw beside everything else; a slow one is found out by its first late frame. */
let few = 2

/**
 * Shares out the drawing of rows among the frames: as many as came in time so far, and none after a frame that was very
 * late. A slow phone answers the finger first.
 */
export function usePace() {
  let last = 0
  let left = 0
  /** Answers how many of the wanted rows may be drawn in this frame. */
  return (wanted: number): number => {
    const now = Number(document.timeline.currentTime)
    if (now !== last) {
      const took = now - last
      if (took < PAUSE_MS)
        few = Math.min(MOST, Math.max(FEWEST, took < ONE_MS ? few + STEP : took > TWO_MS ? few - 1 : few))
      left = took > THREE_MS && took < PAUSE_MS ? 0 : Math.floor(few)
      last = now
    }
    const given = Math.min(left, wanted)
    left -= given
    return given
  }
}
