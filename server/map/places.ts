import type { Position } from './grid'
import { isParkBlock, mapPixelToPosition, mapPixelToStreetGrid, metresBetween, pickSeeded, positionToMapPixel, seededRandomNumber, STREET_SPACING, streetGridToMapPixel, streetName } from './grid'

export interface MapPlace extends Position {
  name: string
  /** Street and house number; empty for parks, bus stops and some landmarks */
  address: string
  colour: string
}

const FOOD_COLOUR = '#f39c4a'
const SHOP_COLOUR = '#5b8def'
const BUILDING_COLOUR = '#9aa3ad'
const HEALTH_COLOUR = '#ef6f7b'
const TRANSPORT_COLOUR = '#2f9e8f'
const PARK_COLOUR = '#56a85a'

const SHOP_NAMES = ['青禾', '山野', '半日', '拾光', '木兰', '云上', '小满', '知味', '南风', '好邻', '初见', '百合', '星河', '老街', '东篱', '麦田', '安和', '四季', '乐淘', '听雨']
/**
 * Kinds of places: how their names end, and their colour on the map. Names start with a shop name, or with the name of
 * the street if the ending has a "?".
 */
const KINDS: [ending: string, colour: string][] = [
  ['咖啡', FOOD_COLOUR],
  ['小馆', FOOD_COLOUR],
  ['面馆', FOOD_COLOUR],
  ['便利店', SHOP_COLOUR],
  ['花园', BUILDING_COLOUR],
  ['公寓', BUILDING_COLOUR],
  ['大厦', BUILDING_COLOUR],
  ['书店', SHOP_COLOUR],
  ['火锅', FOOD_COLOUR],
  ['药房', HEALTH_COLOUR],
  ['超市', SHOP_COLOUR],
  ['酒店', BUILDING_COLOUR],
  ['健身', TRANSPORT_COLOUR],
  ['?社区卫生服务中心', HEALTH_COLOUR],
  ['?小学', BUILDING_COLOUR],
  ['?口(公交站)', TRANSPORT_COLOUR],
]

/** Well-known places at their real positions */
const LANDMARKS = ([
  ['天安门广场', '东长安街', 116.3975, 39.9039],
  ['故宫博物院', '景山前街4号', 116.397, 39.918],
  ['天坛公园', '', 116.4108, 39.8822],
  ['北京南站', '永外大街车站路12号', 116.3786, 39.8652],
  ['外滩', '', 121.4906, 31.2397],
  ['人民广场', '人民大道120号', 121.4752, 31.2286],
  ['上海虹桥站', '申贵路1500号', 121.3203, 31.194],
  ['西湖', '', 120.1485, 30.2422],
  ['灵隐寺', '法云弄1号', 120.1014, 30.2403],
  ['杭州东站', '天城路1号', 120.2126, 30.2907],
] as const).map(([name, address, longitude, latitude]): MapPlace => ({ name, address, longitude, latitude, colour: HEALTH_COLOUR }))

const POSITIONS_IN_BLOCK = [[0.5, 0.52], [0.24, 0.22], [0.76, 0.8]]
const FREQUENCIES = [0.92, 0.55, 0.4]

function createPlace(column: number, row: number, spot: number): MapPlace {
  const [east, south] = POSITIONS_IN_BLOCK[spot]
  const street = streetName(row, 'row')
  const [ending, colour] = pickSeeded(KINDS, column, row, spot, 11)
  return {
    ...mapPixelToPosition(streetGridToMapPixel(column + east, row + south)),
    name: ending.startsWith('?') ? street + ending.slice(1) : pickSeeded(SHOP_NAMES, column, row, spot, 12) + ending,
    address: ending.includes('公交站') ? '' : `${street}${Math.abs(column) % 500 * 2 + spot + 1}号`,
    colour,
  }
}

/** Returns the park as a place for the block in its centre, and nothing for the park's other blocks. */
function placesOfPark(column: number, row: number): MapPlace[] {
  const isMiddle = [column, row].every(line => line % STREET_SPACING.road === STREET_SPACING.road / 2)
  const name = `${pickSeeded(SHOP_NAMES, column, row, 13)}公园`
  return isMiddle ? [{ ...mapPixelToPosition(streetGridToMapPixel(column, row)), name, address: '', colour: PARK_COLOUR }] : []
}

const blockOf = (position: Position) => mapPixelToStreetGrid(positionToMapPixel(position)).map(Math.floor)
const landmarksByBlock = new Map(LANDMARKS.map(place => [blockOf(place).join(), place]))

export function placesOfBlock(column: number, row: number): MapPlace[] {
  const landmark = landmarksByBlock.get(`${column},${row}`)
  if (landmark)
    return [landmark]
  if (isParkBlock(column, row))
    return placesOfPark(column, row)
  return POSITIONS_IN_BLOCK.map((_, spot) => spot).filter(spot => seededRandomNumber(column, row, spot, 10) < FREQUENCIES[spot]).map(spot => createPlace(column, row, spot))
}

function placesWithin(position: Position, blocks: number): MapPlace[] {
  const [column, row] = blockOf(position)
  const offsets = Array.from({ length: 2 * blocks + 1 }, (_, at) => at - blocks)
  return offsets.flatMap(east => offsets.flatMap(south => placesOfBlock(column + east, row + south)))
}

/** Returns the places within a 15-minute walk, nearest first. */
export function placesNear(position: Position): MapPlace[] {
  const distanceTo = (place: MapPlace) => metresBetween(place, position)
  return placesWithin(position, 5).sort((one, other) => distanceTo(one) - distanceTo(other))
}

export interface SearchResult {
  name: string
  address: string
  /** Missing for search words, such as "咖啡", which suggest a kind of place */
  position?: Position
}

const MAX_RESULTS = 20
let searchIndex: SearchResult[] | undefined

/**
 * Lists everything that can be found by typing: words for kinds of places, landmarks, and the places around the centres
 * of three cities.
 */
function createSearchIndex(): SearchResult[] {
  const words = KINDS.filter(([ending]) => !ending.startsWith('?')).map(([name]) => ({ name, address: '' }))
  const centres = ['人民广场', '天安门广场', '西湖'].map(name => LANDMARKS.find(place => place.name === name)!)
  const places = new Set([...LANDMARKS, ...centres.flatMap(centre => placesWithin(centre, 6))])
  return [...words, ...[...places].map(place => ({ name: place.name, address: place.address, position: place }))]
}

export function suggestMapPlaces(words: string): SearchResult[] {
  searchIndex ??= createSearchIndex()
  if (!words)
    return []
  const prefixMatches = searchIndex.filter(({ name }) => name.startsWith(words))
  const otherMatches = searchIndex.filter(({ name, address }) => !name.startsWith(words) && (name + address).includes(words))
  return [...prefixMatches, ...otherMatches].slice(0, MAX_RESULTS)
}
