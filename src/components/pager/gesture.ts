/** Less than this is no movement yet. */
const START_PX = 5
/** So long a movement may last and still be a flick. */
const FLICK_MS = 400
/** A slower one turns the page only when it has gone further than this. */
const FAR_PX = 200

export type Direction = 'up' | 'down' | 'left' | 'right'

/** Where a finger goes; nothing until it has gone far enough to tell */
export function directionOf(x: number, y: number): Direction | undefined {
  if (Math.abs(y) > START_PX)
    return y > 0 ? 'down' : 'up'
  if (Math.abs(x) > START_PX)
    return x > 0 ? 'right' : 'left'
}

const SWIPE_PX = 50
const STRAIGHT_PX = 30

/** Whether a finger that has lifted went sideways on purpose */
export const isSwipe = (x: number, y: number): boolean => Math.abs(x) > SWIPE_PX && Math.abs(y) < STRAIGHT_PX

/** The page to which a vertical movement leads from this one: never further than the next, never past an end. */
export function pageAfter(index: number, count: number, travel: number, ms: number): number {
  const far = Math.abs(travel)
  const turns = far > FAR_PX || (far > START_PX && ms <= FLICK_MS)
  return turns ? Math.min(Math.max(0, count - 1), Math.max(0, index - Math.sign(travel))) : index
}
