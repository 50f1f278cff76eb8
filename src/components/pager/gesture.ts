/** Shorter movements are ignored. */
const MIN_MOVEMENT_PX = 5
/** Maximum duration of a flick */
const MAX_FLICK_MS = 400
/** Slower movements change the page only beyond this distance. */
const MIN_DRAG_PX = 200

export type GestureDirection = 'up' | 'down' | 'left' | 'right'

/** Returns the direction of a movement; undefined while it's too short. */
export function gestureDirectionOf(x: number, y: number): GestureDirection | undefined {
  if (Math.abs(y) > MIN_MOVEMENT_PX)
    return y > 0 ? 'down' : 'up'
  if (Math.abs(x) > MIN_MOVEMENT_PX)
    return x > 0 ? 'right' : 'left'
}

const MIN_SWIPE_PX = 50
const MAX_VERTICAL_PX = 30

/** Whether a finished movement was a horizontal swipe */
export const isHorizontalSwipe = (x: number, y: number): boolean => Math.abs(x) > MIN_SWIPE_PX && Math.abs(y) < MAX_VERTICAL_PX

/** Returns the page that follows after a vertical movement: the next, the previous, or the same one. */
export function pageAfterSwipe(index: number, count: number, travel: number, ms: number): number {
  const far = Math.abs(travel)
  const turns = far > MIN_DRAG_PX || (far > MIN_MOVEMENT_PX && ms <= MAX_FLICK_MS)
  return turns ? Math.min(Math.max(0, count - 1), Math.max(0, index - Math.sign(travel))) : index
}
