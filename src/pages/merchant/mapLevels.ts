import type { MapRegion, MapSight } from '@/components/map/engine'
import type { MapMarker } from '@/components/map/markers'
import type { Position } from '@/platform/position'

/** What the map shows, from afar to near */
export type Level = 'province' | 'market' | 'store'

const CITIES_FROM = 7
const STORES_FROM = 11
export const ZOOM = { country: [3, CITIES_FROM - 1], province: 8, city: [12, 15], around: 13, street: 16, least: 3, most: 20 } as const

export function levelAt(zoom: number): Level {
  if (zoom < CITIES_FROM)
    return 'province'
  return zoom < STORES_FROM ? 'market' : 'store'
}

/** Where a flat map of the world draws a position, both ways from 0 to 1 */
function flat({ latitude, longitude }: Position): [x: number, y: number] {
  const sine = Math.sin(latitude * Math.PI / 180)
  return [(longitude + 180) / 360, 0.5 - Math.log((1 + sine) / (1 - sine)) / 4 / Math.PI]
}

const WORLD_PX = 256
const EDGE_PX = 72

/** The nearest sight that shows all places with room for their names, at a zoom between two */
export function sightOf(places: readonly Position[], { clientWidth: width, clientHeight: height }: Pick<Element, 'clientWidth' | 'clientHeight'>, [least, most]: readonly [number, number]): MapSight | undefined {
  if (!places.length)
    return undefined
  const between = (values: number[]) => [Math.min(...values), Math.max(...values)]
  const points = places.map(flat)
  const [[west, east], [north, south]] = [between(points.map(([x]) => x)), between(points.map(([, y]) => y))]
  const room = Math.min((width - 2 * EDGE_PX) / Math.max(east - west, 1e-6), (height - 4 * EDGE_PX) / Math.max(south - north, 1e-6))
  const zoom = Math.floor(Math.log2(room / WORLD_PX))
  const [latitudes, longitudes] = [between(places.map(({ latitude }) => latitude)), between(places.map(({ longitude }) => longitude))]
  return {
    latitude: (latitudes[0] + latitudes[1]) / 2,
    longitude: (longitudes[0] + longitudes[1]) / 2,
    zoom: Math.max(least, Math.min(most, zoom)),
  }
}

const isWithin = ({ southwest, northeast }: MapRegion, { latitude, longitude }: Position) =>
  latitude >= southwest.latitude && latitude <= northeast.latitude && longitude >= southwest.longitude && longitude <= northeast.longitude

/** More pins than this only hide each other; then one stands for its neighbours until the map comes nearer. */
const MOST_PINS = 120
const [COLUMNS, ROWS] = [9, 15]

export function inSight<Place extends Position>(places: readonly Place[], region: MapRegion): Place[] {
  const seen = places.filter(place => isWithin(region, place))
  if (seen.length <= MOST_PINS)
    return seen
  const { southwest, northeast } = region
  // Cells stand still while the map moves, so that the same pins stay.
  const [wide, high] = [(northeast.longitude - southwest.longitude) / COLUMNS, (northeast.latitude - southwest.latitude) / ROWS]
  const cells = new Map<string, Place>()
  for (const place of seen) {
    const cell = `${Math.floor(place.longitude / wide)} ${Math.floor(place.latitude / high)}`
    if (!cells.has(cell))
      cells.set(cell, place)
  }
  return [...cells.values()]
}

interface Box { left: number, right: number, top: number, bottom: number }

const meet = (one: Box, other: Box) => one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

/** How large things are on this screen, in px */
export interface Measures {
  /** What the sizes of markers count */
  unit: number
  /** The letters of a name */
  letter: number
}
const LETTER = 12
const LINE = 1.45

export function measure(): Measures {
  const style = getComputedStyle(document.documentElement)
  const unit = Number.parseFloat(style.fontSize) / 50
  return { unit, letter: Math.max(LETTER, LETTER * unit * Number(style.getPropertyValue('--scale') || 1)) }
}

/** Names stand where they have room: never over a pin, nor over each other. The first ones come first. */
export function withNames(pins: readonly MapMarker[], zoom: number, { unit, letter }: Measures): MapMarker[] {
  const side = WORLD_PX * 2 ** zoom
  const taken = pins.map((pin): Box => {
    const [x, y] = flat(pin)
    const [half, height] = [pin.width * unit / 2, pin.height * unit]
    const bottom = y * side + (pin.centred ? height / 2 : 0)
    return { left: x * side - half, right: x * side + half, top: bottom - height, bottom }
  })
  return pins.map((pin, index) => {
    if (!pin.label)
      return pin
    const { left, right, bottom } = taken[index]
    const [middle, half] = [(left + right) / 2, pin.label.length * letter / 2]
    const name = { left: middle - half, right: middle + half, top: bottom, bottom: bottom + letter * LINE }
    if (taken.some(one => meet(one, name)))
      return { ...pin, label: undefined, name: pin.label }
    taken.push(name)
    return pin
  })
}
