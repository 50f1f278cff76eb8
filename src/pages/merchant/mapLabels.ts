import type { MapPosition, MapRegion } from '@/components/map/mapEngine'
import type { MapMarker } from '@/components/map/markers'
import type { Position } from '@/platform/position'

/** What the map displays, from far to near: merchants per province, merchants per city, single merchants */
export type ClusterLevel = 'province' | 'market' | 'store'

const MIN_CITY_ZOOM = 7
const MIN_STORE_ZOOM = 11
export const ZOOM = { country: [3, MIN_CITY_ZOOM - 1], province: 8, city: [12, 15], around: 13, street: 16, least: 3, most: 20 } as const

export function clusterLevelForZoom(zoom: number): ClusterLevel {
  if (zoom < MIN_CITY_ZOOM)
    return 'province'
  return zoom < MIN_STORE_ZOOM ? 'market' : 'store'
}

/** Converts a position to Web Mercator coordinates, both from 0 to 1. */
function toMercator({ latitude, longitude }: Position): [x: number, y: number] {
  const sine = Math.sin(latitude * Math.PI / 180)
  return [(longitude + 180) / 360, 0.5 - Math.log((1 + sine) / (1 - sine)) / 4 / Math.PI]
}

const WORLD_PX = 256
const MARGIN_PX = 72

/**
 * Returns the closest map view that shows all places with their names, or undefined without any places. The zoom stays
 * within the given limits.
 */
export function calculateFittingView(places: readonly Position[], { clientWidth: width, clientHeight: height }: Pick<Element, 'clientWidth' | 'clientHeight'>, [least, most]: readonly [number, number]): MapPosition | undefined {
  if (!places.length)
    return undefined
  const rangeOf = (values: number[]) => [Math.min(...values), Math.max(...values)]
  const points = places.map(toMercator)
  const [[west, east], [north, south]] = [rangeOf(points.map(([x]) => x)), rangeOf(points.map(([, y]) => y))]
  const scale = Math.min((width - 2 * MARGIN_PX) / Math.max(east - west, 1e-6), (height - 4 * MARGIN_PX) / Math.max(south - north, 1e-6))
  const zoom = Math.floor(Math.log2(scale / WORLD_PX))
  const [latitudes, longitudes] = [rangeOf(places.map(({ latitude }) => latitude)), rangeOf(places.map(({ longitude }) => longitude))]
  return {
    latitude: (latitudes[0] + latitudes[1]) / 2,
    longitude: (longitudes[0] + longitudes[1]) / 2,
    zoom: Math.max(least, Math.min(most, zoom)),
  }
}

const isInRegion = ({ southwest, northeast }: MapRegion, { latitude, longitude }: Position) =>
  latitude >= southwest.latitude && latitude <= northeast.latitude && longitude >= southwest.longitude && longitude <= northeast.longitude

/**
 * More pins on the screen would hide each other. Above this number, each cell of a grid displays only one of its pins.
 */
const MAX_PINS = 120
const [COLUMNS, ROWS] = [9, 15]

export function limitVisiblePins<Place extends Position>(places: readonly Place[], region: MapRegion): Place[] {
  const visible = places.filter(place => isInRegion(region, place))
  if (visible.length <= MAX_PINS)
    return visible
  const { southwest, northeast } = region
  // The grid's cells are fixed to the map, not to the screen. Otherwise, moving the map sideways would display
  // other pins.
  const [wide, high] = [(northeast.longitude - southwest.longitude) / COLUMNS, (northeast.latitude - southwest.latitude) / ROWS]
  const cells = new Map<string, Place>()
  for (const place of visible) {
    const cell = `${Math.floor(place.longitude / wide)} ${Math.floor(place.latitude / high)}`
    if (!cells.has(cell))
      cells.set(cell, place)
  }
  return [...cells.values()]
}

interface Box { left: number, right: number, top: number, bottom: number }

const overlap = (one: Box, other: Box) => one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

/** How large markers and their names are drawn on this screen */
export interface MarkerPixelSizes {
  /** Pixels per unit of `width` and `height` of a marker */
  unit: number
  /** Font size of the markers' names, in px */
  letter: number
}
const FONT_SIZE = 12
const LINE_HEIGHT = 1.45

export function readMarkerPixelSizes(): MarkerPixelSizes {
  const style = getComputedStyle(document.documentElement)
  const unit = Number.parseFloat(style.fontSize) / 50
  return { unit, letter: Math.max(FONT_SIZE, FONT_SIZE * unit * Number(style.getPropertyValue('--scale') || 1)) }
}

/** Removes the labels that would cover a pin or another label. If two labels overlap, the first pin keeps its label. */
export function hideOverlappingLabels(pins: readonly MapMarker[], zoom: number, { unit, letter }: MarkerPixelSizes): MapMarker[] {
  const worldSize = WORLD_PX * 2 ** zoom
  const occupiedBoxes = pins.map((pin): Box => {
    const [x, y] = toMercator(pin)
    const [half, height] = [pin.width * unit / 2, pin.height * unit]
    const bottom = y * worldSize + (pin.centred ? height / 2 : 0)
    return { left: x * worldSize - half, right: x * worldSize + half, top: bottom - height, bottom }
  })
  return pins.map((pin, index) => {
    if (!pin.label)
      return pin
    const { left, right, bottom } = occupiedBoxes[index]
    const [middle, half] = [(left + right) / 2, pin.label.length * letter / 2]
    const name = { left: middle - half, right: middle + half, top: bottom, bottom: bottom + letter * LINE_HEIGHT }
    if (occupiedBoxes.some(one => overlap(one, name)))
      return { ...pin, label: undefined, name: pin.label }
    occupiedBoxes.push(name)
    return pin
  })
}
