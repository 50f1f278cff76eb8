export interface Box {
  top: number
  right: number
  bottom: number
  left: number
}

export interface MessageMenuPosition {
  left: number
  top: number
  /** Distance in px of the arrow from the menu's left edge. A menu over the message has no arrow. */
  pointer: number
  side: 'above' | 'below' | 'over'
}

/** Space in px between the message and its menu, where the arrow is */
const GAP = 10
/** Smallest distance in px of the arrow from the menu's left and right edges, whose corners are round */
const CORNER = 18

const clamp = (low: number, value: number, high: number) => Math.max(low, Math.min(value, high))

/**
 * Returns the position of a message's menu: above the message or, without enough space there, below or over it. In px
 * from the top left corner of the message list.
 */
export function calculateMenuPosition(message: Box, list: Box, { width, height }: { width: number, height: number }): MessageMenuPosition {
  const listSize = { width: list.right - list.left, height: list.bottom - list.top }
  const middle = (message.left + message.right) / 2 - list.left
  const left = clamp(GAP, middle - width / 2, listSize.width - width - GAP)
  const pointer = clamp(CORNER, middle - left, width - CORNER)
  const above = message.top - list.top - GAP - height
  const below = message.bottom - list.top + GAP
  if (above >= 0)
    return { left, pointer, top: above, side: 'above' }
  if (below + height <= listSize.height)
    return { left, pointer, top: below, side: 'below' }
  return { left, pointer, top: clamp(0, (listSize.height - height) / 2, listSize.height), side: 'over' }
}
