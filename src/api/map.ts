import type { Schema } from '@/common/schema'
import { list, longText } from '@/common/schema'
import { siteinfo } from '@/config/siteinfo'
import { place, placeAddress, placeTip } from '@/wire/map'
import { ajax } from './client'

const request = async <Of extends Schema>(url: string, reads: Of, params: Record<string, unknown>) =>
  (await ajax({ url, params, reads, needToken: true, quiet: true })).data

/**
 * Fetches places near a position from the main server's own map. Like the functions below, it is for installations
 * without a map service.
 */
export const getPlacesAround = (location: string, page: number) => request('/map/around', list(place), { location, page })
export const getPlaceSuggestions = (keywords: string) => request('/map/tips', list(placeTip), { keywords })
export const getAddressAt = (location: string) => request('/map/address', placeAddress, { location })

/** Fetches the points of a route as "longitude,latitude", separated by semicolons. */
export const getRoutePoints = (origin: string, destination: string) => request('/map/road', longText, { origin, destination })

export const MAP_TILES = `${siteinfo.baseUrl}/map/tile/{z}/{x}/{y}`
