export const MENU_SIZE = { width: 160, height: 138 }
/** Space between the chat's row and its menu */
const GAP = 6
/** Height of the title bar, which the menu must not cover */
const TOP_FREE = 60

interface Box {
  top: number
  right: number
  bottom: number
  left: number
}

export interface MenuPosition {
  left: number
  bottom: number
  /** "popup": below the row, because there isn't enough space above it */
  extra: '' | 'popup'
}

/** Positions the menu of a chat row beside the row. In px from the edges of the phone frame. */
export function get_long_press(row: Box, frame: Box): MenuPosition {
  const centred = (row.left + row.right - MENU_SIZE.width) / 2 - frame.left
  const left = Math.max(0, Math.min(centred, frame.right - frame.left - MENU_SIZE.width))
  if (row.top - frame.top >= TOP_FREE + MENU_SIZE.height + GAP)
    return { left, bottom: frame.bottom - row.top + GAP, extra: '' }
  return { left, bottom: frame.bottom - row.bottom - GAP - MENU_SIZE.height, extra: 'popup' }
}
