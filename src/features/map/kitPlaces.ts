/*
 * Answers place, address and route searches with the map script, converting its callbacks into
 * promises and its results into the app's own types. Each exported function gets the search
 * classes through `searches`, hands its question to `ask`, and reduces the answer to plain texts.
 * Positions go in and come out as "longitude,latitude". A search without data gives an empty list
 * or empty texts, whereas an error rejects.
 */
import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { PAGE_OF_PLACES } from '@/wire/map'
import { loadKit } from './kit'

/** Asks the map service's own place search. */

type LngLat = { lng: number, lat: number } | '' | null | undefined
/** What isn't known comes as an empty list. */
type Text = string | []
/**
 * `result` has the shape `T` only with 'complete', so `ask` passes it on in that case alone.
 */
type Answer<T> = (status: 'complete' | 'no_data' | 'error', result: T) => void

interface Poi { name: string, address: Text, location: LngLat, pname: string, cityname: string, adname: string }
interface Component { province: string, city: Text, district: Text, street: Text }

/** Parts that come with the script and have no types of their own */
interface Searches {
  PlaceSearch: new (options: object) => { searchNearBy(words: string, centre: [number, number], metres: number, answer: Answer<{ poiList?: { pois: Poi[] } }>): void }
  AutoComplete: new (options: object) => { search(words: string, answer: Answer<{ tips?: Poi[] }>): void }
  Driving: new (options: object) => { search(from: [number, number], to: [number, number], answer: Answer<{ routes?: { steps: { path: LngLat[] }[] }[] }>): void }
  Geocoder: new (options: object) => { getAddress(point: [number, number], answer: Answer<{ regeocode: { addressComponent: Component } }>): void }
}

const NEAR_M = 1000
const KINDS = '餐饮服务|购物服务|生活服务|体育休闲服务|医疗保健服务|住宿服务|风景名胜|商务住宅|政府机构及社会团体|科教文化服务|交通设施服务|金融保险服务|公司企业|地名地址信息|公共设施'

/**
 * `loadKit` keeps one promise, so repeated searches share one script; after a failed load, the
 * next search loads it again. The cast goes through `unknown` because `typeof AMap` doesn't
 * describe these classes the way `Searches` does.
 */
const searches = async () => await loadKit() as unknown as Searches
const text = (value?: Text) => typeof value === 'string' ? value : ''
const locationOf = (point: LngLat) => point ? `${point.lng},${point.lat}` : ''
/**
 * Reverses `locationOf`: "120.5,30.2" becomes [120.5, 30.2]. The cast checks nothing, so the text
 * must hold exactly two numbers, longitude first.
 */
const pointOf = (location: string) => location.split(',').map(Number) as [number, number]

/**
 * Settles with the first answer: 'complete' gives the result, 'no_data' gives undefined, 'error'
 * rejects. Callers therefore need a fallback for undefined, but not for errors.
 */
function ask<T>(question: (answer: Answer<T>) => void): Promise<T | undefined> {
  return new Promise((resolve, reject) => question((status, result) => {
    if (status === 'error')
      reject(new Error(`map service: ${String(result)}`))
    else
      resolve(status === 'complete' ? result : undefined)
  }))
}

export async function getPlacesAround(location: string, page: number): Promise<Place[]> {
  const { PlaceSearch } = await searches()
  // Page and page size are fixed when the search is constructed, so each call makes a new one.
  const search = new PlaceSearch({ type: KINDS, pageSize: PAGE_OF_PLACES, pageIndex: page, extensions: 'all' })
  const found = await ask<{ poiList?: { pois: Poi[] } }>(answer => search.searchNearBy('', pointOf(location), NEAR_M, answer))
  return (found?.poiList?.pois ?? []).map(({ name, address, location, pname, cityname, adname }) =>
    ({ name, address: text(address), location: locationOf(location), pname, cityname, adname }))
}

export async function getPlaceTips(keywords: string): Promise<PlaceTip[]> {
  const { AutoComplete } = await searches()
  const found = await ask<{ tips?: Poi[] }>(answer => new AutoComplete({ city: '全国' }).search(keywords, answer))
  // A tip without a point stays in the list, with an empty `location`.
  return (found?.tips ?? []).map(({ name, address, location }) => ({ name, address: text(address), location: locationOf(location) }))
}

export async function getPlaceAddress(location: string): Promise<PlaceAddress> {
  const { Geocoder } = await searches()
  const found = await ask<{ regeocode: { addressComponent: Component } }>(answer => new Geocoder({}).getAddress(pointOf(location), answer))
  // Without data, `{}` stands in for the component, and all four texts come out empty instead of
  // the destructuring throwing.
  const { province = '', city, district, street } = found?.regeocode.addressComponent ?? {}
  // A city that is a province of its own isn't named twice.
  return { province, city: text(city) || province, district: text(district), street: text(street) }
}

/** A point that ends one step and begins the next stands there twice. */
export async function getRoad(origin: string, destination: string): Promise<string> {
  const { Driving } = await searches()
  const found = await ask<{ routes?: { steps: { path: LngLat[] }[] }[] }>(answer => new Driving({}).search(pointOf(origin), pointOf(destination), answer))
  // Takes the first route only. Steps [1,2]→[3,4] and [3,4]→[5,6] give "1,2;3,4;3,4;5,6"; without
  // a route, the text is empty.
  return (found?.routes?.[0]?.steps ?? []).flatMap(({ path }) => path.map(locationOf)).join(';')
}
