import type { Read } from '@/common/read'
import { record, text } from '@/common/read'
/** A place as map services tell it */
export const place = record({
  name: text,
  /** Empty where nobody has given one, such as in a park */
  address: text,
  /** "longitude,latitude" */
  location: text,
  pname: text,
  cityname: text,
  adname: text,
})
export type Place = Read<typeof place>

/** What somebody may mean who is still typing. One without a location is a word to search for, no place. */
const { name, address, location } = place.entries
export const placeTip = record({ name, address, location })
export type PlaceTip = Read<typeof placeTip>

/** Where a position lies, in words; all are empty far from any known city. */
export const placeAddress = record({
  province: text,
  city: text,
  district: text,
  street: text,
})
export type PlaceAddress = Read<typeof placeAddress>

export const PAGE_OF_PLACES = 20
