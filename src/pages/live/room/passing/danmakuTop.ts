/** Heights in rpx, within an area of 400 */
const LOWEST = 350
const NEAR = 50
const APART = 90
const UP_AGAIN = 300

/** How low the next text flies, by a random number from 0 to 1: never beside the one before it. */
export function danmakuTop(random: number, before: number): number {
  const top = Math.ceil(random * LOWEST)
  if (Math.abs(top - before) > NEAR)
    return top
  return top + APART > LOWEST ? top + APART - UP_AGAIN : top + APART
}
