export const MENU = { width: 160, height: 138 }
/** Between the row and its menu */
const GAP = 6
/** The title bar stays free. */
const TOP_FREE = 60

interface Box {
  top: number
  right: number
  bottom: number
  left: number
}

export interface MenuPlace {
  left: number
  bottom: number
  /** "popup": below the row, where there is no room above it */
  extra: '' | 'popup'
}

/** Where the menu of a row opens, in px from the edges of the phone frame: beside the row, which stays readable. */
export function get_long_press(row: Box, frame: Box): MenuPlace {
  const centred = (row.left + row.right - MENU.width) / 2 - frame.left
  const left = Math.max(0, Math.min(centred, frame.right - frame.left - MENU.width))
  if (row.top - frame.top >= TOP_FREE + MENU.height + GAP)
    return { left, bottom: frame.bottom - row.top + GAP, extra: '' }
  return { left, bottom: frame.bottom - row.bottom - GAP - MENU.height, extra: 'popup' }
}
