export interface Box {
  top: number
  right: number
  bottom: number
  left: number
}

export interface MenuPlace {
  left: number
  top: number
  /** Where the arrow points at the message, from the menu's left edge; there is none where the menu covers it. */
  pointer: number
  side: 'above' | 'below' | 'over'
}

/** Between the message and the menu, where the arrow stands */
const GAP = 10
/** The arrow keeps away from the round corners. */
const CORNER = 18

const within = (low: number, value: number, high: number) => Math.max(low, Math.min(value, high))

/** Where the menu of a message opens: beside it, and always within the list. In px from the corner of the list. */
export function placeMenu(message: Box, list: Box, { width, height }: { width: number, height: number }): MenuPlace {
  const room = { width: list.right - list.left, height: list.bottom - list.top }
  const middle = (message.left + message.right) / 2 - list.left
  const left = within(GAP, middle - width / 2, room.width - width - GAP)
  const pointer = within(CORNER, middle - left, width - CORNER)
  const above = message.top - list.top - GAP - height
  const below = message.bottom - list.top + GAP
  if (above >= 0)
    return { left, pointer, top: above, side: 'above' }
  if (below + height <= room.height)
    return { left, pointer, top: below, side: 'below' }
  return { left, pointer, top: within(0, (room.height - height) / 2, room.height), side: 'over' }
}
