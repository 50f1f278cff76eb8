import type { Infer } from '@/common/schema'
import { record, text } from '@/common/schema'
/** A place on the map */
export const place = record({
  name: text,
  /** Empty for places without an address, such as parks */
  address: text,
  /** "longitude,latitude" */
  location: text,
  pname: text,
  cityname: text,
  adname: text,
})
export type Place = Infer<typeof place>

/** A suggestion while typing. Without a location, it is a search term instead of a place. */
const { name, address, location } = place.entries
export const placeTip = record({ name, address, location })
export type PlaceTip = Infer<typeof placeTip>

/** The address of a position; empty far from known cities */
export const placeAddress = record({
  province: text,
  city: text,
  district: text,
  street: text,
})
export type PlaceAddress = Infer<typeof placeAddress>

export const PLACES_PER_PAGE = 20
