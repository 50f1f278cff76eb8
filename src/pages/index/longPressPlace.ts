export const MENU_SIZE = { width: 160, height: 138 }
/** Space in px between the chat's row and its menu */
const GAP = 6
/** Height in px of the title bar, which the menu must not cover */
const TOP_FREE = 60

interface Box {
  top: number
  right: number
  bottom: number
  left: number
}

export interface ChatMenuPosition {
  left: number
  bottom: number
  /** "popup" if the menu is below the row, because there isn't enough space above it */
  extra: '' | 'popup'
}

/**
 * Returns the position of the menu for a row of the chat list, above or below the row. In px from the edges of the
 * phone frame.
 */
export function get_long_press(row: Box, frame: Box): ChatMenuPosition {
  const centred = (row.left + row.right - MENU_SIZE.width) / 2 - frame.left
  const left = Math.max(0, Math.min(centred, frame.right - frame.left - MENU_SIZE.width))
  if (row.top - frame.top >= TOP_FREE + MENU_SIZE.height + GAP)
    return { left, bottom: frame.bottom - row.top + GAP, extra: '' }
  return { left, bottom: frame.bottom - row.bottom - GAP - MENU_SIZE.height, extra: 'popup' }
}
