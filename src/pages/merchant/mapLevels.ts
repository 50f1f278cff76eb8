import type { MapRegion, MapSight } from '@/components/map/engine'
import type { Position } from '@/platform/position'

/** What the map shows, from afar to near */
export type Level = 'province' | 'market' | 'store'

const CITIES_FROM = 7
const STORES_FROM = 11
export const ZOOM = { province: 8, city: 12, street: 16, least: 3, most: 20 } as const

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

/** The nearest sight from afar that shows all places, with room for their names */
export function sightOf(places: readonly Position[], width: number, height: number): MapSight | undefined {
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
    zoom: Math.max(ZOOM.least, Math.min(CITIES_FROM - 1, zoom)),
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
