import type { Infer } from '@/common/schema'
import { record, text } from '@/common/schema'
/** A place found on the map, with its address and position */
export const place = record({
  name: text,
  /** The place's street address; empty for places without one, such as parks */
  address: text,
  /** The place's position as "longitude,latitude" */
  location: text,
  pname: text,
  cityname: text,
  adname: text,
})
export type Place = Infer<typeof place>

const { name, address, location } = place.entries
/** A suggestion while the user types the name of a place. Without a location, it is only a search term. */
export const placeTip = record({ name, address, location })
export type PlaceTip = Infer<typeof placeTip>

/** The address at a position on the map. Province, city and district are empty far from known cities. */
export const placeAddress = record({
  province: text,
  city: text,
  district: text,
  street: text,
})
export type PlaceAddress = Infer<typeof placeAddress>

export const PLACES_PER_PAGE = 20
