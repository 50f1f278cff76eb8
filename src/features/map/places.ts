import type { Position } from '@/platform/position'
import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { siteinfo } from '@/config/siteinfo'

/** A place that was picked; its position stands in it as texts too. */
export interface PoiPick extends Place {
  lng: string
  lat: string
  /** A small map of its surroundings */
  mapImg: string
}

const source = () => siteinfo.mapKey ? import('./kitPlaces') : import('@/api/map')

export const locationOf = ({ longitude, latitude }: Position): string => `${longitude},${latitude}`

export function positionOf(location: string): Position {
  const [longitude, latitude] = location.split(',').map(Number)
  return { longitude, latitude }
}

/** A page of the places around a position; the first one is 1. */
export const placesAround = async (position: Position, page: number): Promise<Place[]> =>
  (await source()).getPlacesAround(locationOf(position), page)

/** What somebody may mean who is still typing */
export const placeTips = async (words: string): Promise<PlaceTip[]> =>
  (await source()).getPlaceTips(words)

export const addressAt = async (position: Position): Promise<PlaceAddress> =>
  (await source()).getPlaceAddress(locationOf(position))

/** The address of a small map, drawn for sharp screens */
export function mapPicture(position: Position): string {
  const picture = new URL(siteinfo.mapPictureUrl)
  for (const [name, value] of Object.entries({ location: locationOf(position), zoom: '12', size: '200*95', scale: '2' }))
    picture.searchParams.set(name, value)
  return picture.href
}

/** The road from one place to another, as points to draw */
export async function roadBetween(from: Position, to: Position): Promise<Position[]> {
  const points = await (await source()).getRoad(locationOf(from), locationOf(to))
  return points.split(';').filter(Boolean).map(positionOf)
}
