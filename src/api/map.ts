import { siteinfo } from '@/config/siteinfo'
import { ajax } from './client'

/** A place as map services tell it */
export interface Place {
  name: string
  /** Empty where nobody has given one, such as in a park */
  address: string
  /** "longitude,latitude" */
  location: string
  pname: string
  cityname: string
  adname: string
}

/** What somebody may mean who is still typing. One without a location is a word to search for, no place. */
export type PlaceTip = Pick<Place, 'name' | 'address' | 'location'>

/** Where a position lies, in words; all are empty far from any known city. */
export interface PlaceAddress {
  province: string
  city: string
  district: string
  street: string
}

export const PAGE_OF_PLACES = 20

const ask = async <T>(url: string, params: Record<string, unknown>) =>
  (await ajax<T>({ url, params, needToken: true, quiet: true })).data

/** The main server's own map, for deployments without a map service */
export const getPlacesAround = (location: string, page: number) => ask<Place[]>('/map/around', { location, page })
export const getPlaceTips = (keywords: string) => ask<PlaceTip[]>('/map/tips', { keywords })
export const getPlaceAddress = (location: string) => ask<PlaceAddress>('/map/address', { location })

export const MAP_TILES = `${siteinfo.baseUrl}/map/tile/{z}/{x}/{y}`
