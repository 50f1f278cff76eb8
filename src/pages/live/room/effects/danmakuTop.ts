/** Positions and distances of danmaku in rpx; the area in which they fly is 400 rpx high. */
const MAX_TOP = 350
const MIN_DISTANCE = 50
const STEP_DOWN = 90
const STEP_UP = 300

/** Returns the height at which the next danmaku appears, away from the previous one. `random` is between 0 and 1. */
export function nextDanmakuTop(random: number, before: number): number {
  const top = Math.ceil(random * MAX_TOP)
  if (Math.abs(top - before) > MIN_DISTANCE)
    return top
  return top + STEP_DOWN > MAX_TOP ? top + STEP_DOWN - STEP_UP : top + STEP_DOWN
}
