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
