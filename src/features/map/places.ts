import type { Position } from '@/platform/position'
import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { siteinfo } from '@/config/siteinfo'

/** A place picked on the map. Contains the position also as texts, which messages need. */
export interface PoiPick extends Place {
  lng: string
  lat: string
  /** URL of a small picture of the map around the place */
  mapImg: string
}

const loadSearch = () => siteinfo.mapKey ? import('./mapScriptSearch') : import('@/api/map')

/** Returns a position as "longitude,latitude", which the map service and the server expect. Not for display. */
export const serializeCoordinates = ({ longitude, latitude }: Position): string => `${longitude},${latitude}`

export function parseCoordinates(location: string): Position {
  const [longitude, latitude] = location.split(',').map(Number)
  return { longitude, latitude }
}

/** Returns a page of places near a position; pages start at 1. */
export const findPlacesAround = async (position: Position, page: number): Promise<Place[]> =>
  (await loadSearch()).getPlacesAround(serializeCoordinates(position), page)

export const suggestPlaces = async (words: string): Promise<PlaceTip[]> =>
  (await loadSearch()).getPlaceSuggestions(words)

export const findAddress = async (position: Position): Promise<PlaceAddress> =>
  (await loadSearch()).getAddressAt(serializeCoordinates(position))

/** Returns the URL of a small map picture, in double resolution for sharp displays. */
export function createMapPictureUrl(position: Position): string {
  const picture = new URL(siteinfo.mapPictureUrl)
  for (const [name, value] of Object.entries({ location: serializeCoordinates(position), zoom: '12', size: '200*95', scale: '2' }))
    picture.searchParams.set(name, value)
  return picture.href
}

/** Returns the points of the driving route between two places. */
export async function findDrivingRoutePoints(from: Position, to: Position): Promise<Position[]> {
  const points = await (await loadSearch()).getRoutePoints(serializeCoordinates(from), serializeCoordinates(to))
  return points.split(';').filter(Boolean).map(parseCoordinates)
}
