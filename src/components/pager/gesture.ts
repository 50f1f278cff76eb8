/** Movements of at most this distance are ignored. */
const MIN_MOVEMENT_PX = 5
/** Maximum duration of a flick, a quick movement that changes the page over any distance */
const MAX_FLICK_MS = 400
/** Movements that are slower than a flick change the page only beyond this distance. */
const MIN_DRAG_PX = 200

export type SwipeDirection = 'up' | 'down' | 'left' | 'right'

/** Returns the direction of a finger's movement; undefined while it's too short. */
export function detectSwipeDirection(x: number, y: number): SwipeDirection | undefined {
  if (Math.abs(y) > MIN_MOVEMENT_PX)
    return y > 0 ? 'down' : 'up'
  if (Math.abs(x) > MIN_MOVEMENT_PX)
    return x > 0 ? 'right' : 'left'
}

const MIN_SWIPE_PX = 50
const MAX_VERTICAL_PX = 30

/** Whether a finished movement was a horizontal swipe */
export const isHorizontalSwipe = (x: number, y: number): boolean => Math.abs(x) > MIN_SWIPE_PX && Math.abs(y) < MAX_VERTICAL_PX

/** Returns the index of the page to show after a vertical movement: the next, the previous, or the same one. */
export function getPageAfterSwipe(index: number, count: number, travel: number, ms: number): number {
  const far = Math.abs(travel)
  const turns = far > MIN_DRAG_PX || (far > MIN_MOVEMENT_PX && ms <= MAX_FLICK_MS)
  return turns ? Math.min(Math.max(0, count - 1), Math.max(0, index - Math.sign(travel))) : index
}
