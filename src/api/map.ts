import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { siteinfo } from '@/config/siteinfo'
import { ajax } from './client'

const ask = async <T>(url: string, params: Record<string, unknown>) =>
  (await ajax<T>({ url, params, needToken: true, quiet: true })).data

/** The main server's own map, for deployments without a map service */
export const getPlacesAround = (location: string, page: number) => ask<Place[]>('/map/around', { location, page })
export const getPlaceTips = (keywords: string) => ask<PlaceTip[]>('/map/tips', { keywords })
export const getPlaceAddress = (location: string) => ask<PlaceAddress>('/map/address', { location })

/** The points of a road, "longitude,latitude", with semicolons between them */
export const getRoad = (origin: string, destination: string) => ask<string>('/map/road', { origin, destination })

export const MAP_TILES = `${siteinfo.baseUrl}/map/tile/{z}/{x}/{y}`
