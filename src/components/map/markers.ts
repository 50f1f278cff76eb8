import type { Position } from '@/platform/position'

/** What stands on a map, by default with its foot at the position. Sizes count on a screen 375 wide. */
export interface MapMarker extends Position {
  id: number
  iconPath: string
  width: number
  height: number
  /** The picture's middle lies at the position. */
  centred?: boolean
  label?: string
  /** For people who don't see it, where no label says it */
  name?: string
  /** Above the picture and on a ground of its own; else plain and below it */
  bubble?: boolean
  /** A word before the label, on a coloured ground */
  tag?: string
}

const PLACE = { id: 100000000, iconPath: '/static/map/gps_icon.svg', width: 22, height: 37 }
const OWN = { id: 100000001, iconPath: '/static/map/current_location.svg', width: 24, height: 24, centred: true }

export const placeMarker = (at: Position): MapMarker => ({ ...PLACE, ...at })
export const ownMarker = (at: Position): MapMarker => ({ ...OWN, ...at })
