import type { Reader } from '@/common/read'
import { list, longText } from '@/common/read'
import { siteinfo } from '@/config/siteinfo'
import { place, placeAddress, placeTip } from '@/wire/map'
import { ajax } from './client'

const ask = async <Of extends Reader>(url: string, reads: Of, params: Record<string, unknown>) =>
  (await ajax({ url, params, reads, needToken: true, quiet: true })).data

/** The main server's own map, for deployments without a map service */
export const getPlacesAround = (location: string, page: number) => ask('/map/around', list(place), { location, page })
export const getPlaceTips = (keywords: string) => ask('/map/tips', list(placeTip), { keywords })
export const getPlaceAddress = (location: string) => ask('/map/address', placeAddress, { location })

/** The points of a road, "longitude,latitude", with semicolons between them */
export const getRoad = (origin: string, destination: string) => ask('/map/road', longText, { origin, destination })

export const MAP_TILES = `${siteinfo.baseUrl}/map/tile/{z}/{x}/{y}`
