import type { Position } from '@/platform/position'

/** A marker on a map; by default, the bottom of its picture is at the position. Sizes are for a screen width of 375. */
export interface MapMarker extends Position {
  id: number
  iconPath: string
  width: number
  height: number
  /** Puts the centre of the picture at the position. */
  centred?: boolean
  label?: string
  /** Text for screen readers; needed only for markers without a label */
  name?: string
  /** Shows the label in a bubble above the picture instead of plain text below it. */
  bubble?: boolean
  /** A highlighted word in front of the label */
  tag?: string
}

const PLACE_MARKER = { id: 100000000, iconPath: '/static/map/gps_icon.svg', width: 22, height: 37 }
const OWN_MARKER = { id: 100000001, iconPath: '/static/map/current_location.svg', width: 24, height: 24, centred: true }

export const createPlaceMarker = (at: Position): MapMarker => ({ ...PLACE_MARKER, ...at })
export const createOwnPositionMarker = (at: Position): MapMarker => ({ ...OWN_MARKER, ...at })
