import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { PLACES_PER_PAGE } from '@/wire/map'
import { loadMapScript } from './mapScript'

/**
 * Searches places and routes with the map service's script. Used if the app has a key for that service; otherwise the
 * same functions in `@/api/map` ask the server.
 */

type LngLat = { lng: number, lat: number } | '' | null | undefined
/** For a missing text, the map service returns an empty list. */
type Text = string | []
type SearchCallback<T> = (status: 'complete' | 'no_data' | 'error', result: T) => void

interface Poi { name: string, address: Text, location: LngLat, pname: string, cityname: string, adname: string }
interface Component { province: string, city: Text, district: Text, street: Text }

/** The parts of the map service's script that have no type definitions */
interface SearchApi {
  PlaceSearch: new (options: object) => { searchNearBy(words: string, centre: [number, number], metres: number, answer: SearchCallback<{ poiList?: { pois: Poi[] } }>): void }
  AutoComplete: new (options: object) => { search(words: string, answer: SearchCallback<{ tips?: Poi[] }>): void }
  Driving: new (options: object) => { search(from: [number, number], to: [number, number], answer: SearchCallback<{ routes?: { steps: { path: LngLat[] }[] }[] }>): void }
  Geocoder: new (options: object) => { getAddress(point: [number, number], answer: SearchCallback<{ regeocode: { addressComponent: Component } }>): void }
}

const RADIUS_M = 1000
const PLACE_TYPES = '餐饮服务|购物服务|生活服务|体育休闲服务|医疗保健服务|住宿服务|风景名胜|商务住宅|政府机构及社会团体|科教文化服务|交通设施服务|金融保险服务|公司企业|地名地址信息|公共设施'

const loadSearchApi = async () => await loadMapScript() as unknown as SearchApi
const text = (value?: Text) => typeof value === 'string' ? value : ''
const locationOf = (point: LngLat) => point ? `${point.lng},${point.lat}` : ''
const pointOf = (location: string) => location.split(',').map(Number) as [number, number]

function runSearch<T>(search: (answer: SearchCallback<T>) => void): Promise<T | undefined> {
  return new Promise((resolve, reject) => search((status, result) => {
    if (status === 'error')
      reject(new Error(`map service: ${String(result)}`))
    else
      resolve(status === 'complete' ? result : undefined)
  }))
}

export async function getPlacesAround(location: string, page: number): Promise<Place[]> {
  const { PlaceSearch } = await loadSearchApi()
  const search = new PlaceSearch({ type: PLACE_TYPES, pageSize: PLACES_PER_PAGE, pageIndex: page, extensions: 'all' })
  const result = await runSearch<{ poiList?: { pois: Poi[] } }>(answer => search.searchNearBy('', pointOf(location), RADIUS_M, answer))
  return (result?.poiList?.pois ?? []).map(({ name, address, location, pname, cityname, adname }) =>
    ({ name, address: text(address), location: locationOf(location), pname, cityname, adname }))
}

export async function getPlaceSuggestions(keywords: string): Promise<PlaceTip[]> {
  const { AutoComplete } = await loadSearchApi()
  const result = await runSearch<{ tips?: Poi[] }>(answer => new AutoComplete({ city: '全国' }).search(keywords, answer))
  return (result?.tips ?? []).map(({ name, address, location }) => ({ name, address: text(address), location: locationOf(location) }))
}

export async function getAddressAt(location: string): Promise<PlaceAddress> {
  const { Geocoder } = await loadSearchApi()
  const result = await runSearch<{ regeocode: { addressComponent: Component } }>(answer => new Geocoder({}).getAddress(pointOf(location), answer))
  const { province = '', city, district, street } = result?.regeocode.addressComponent ?? {}
  // Municipalities such as Beijing are province and city in one; the service returns no city for them.
  return { province, city: text(city) || province, district: text(district), street: text(street) }
}

/**
 * Returns the points of a driving route, separated by semicolons. A point may occur twice, at the end of one step and
 * the start of the next.
 */
export async function getRoutePoints(origin: string, destination: string): Promise<string> {
  const { Driving } = await loadSearchApi()
  const result = await runSearch<{ routes?: { steps: { path: LngLat[] }[] }[] }>(answer => new Driving({}).search(pointOf(origin), pointOf(destination), answer))
  return (result?.routes?.[0]?.steps ?? []).flatMap(({ path }) => path.map(locationOf)).join(';')
}
