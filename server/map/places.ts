import type { Position } from './grid'
import { gridToPoint, isPark, metresBetween, pickSeeded, pointToGrid, pointToPosition, positionToPoint, seededRandom, STREET_SPACING, streetName } from './grid'

/** A place on the local map */
export interface MapPlace extends Position {
  name: string
  /** Empty for parks and bus stops */
  address: string
  colour: string
}

const EAT = '#f39c4a'
const BUY = '#5b8def'
const LIVE = '#9aa3ad'
const CARE = '#ef6f7b'
const GO = '#2f9e8f'
const GREEN = '#56a85a'

const SHOP_NAMES = ['青禾', '山野', '半日', '拾光', '木兰', '云上', '小满', '知味', '南风', '好邻', '初见', '百合', '星河', '老街', '东篱', '麦田', '安和', '四季', '乐淘', '听雨']
/** Kinds of places, by the ending of their name. "?" stands for the street's name. */
const KINDS: [ending: string, colour: string][] = [
  ['咖啡', EAT],
  ['小馆', EAT],
  ['面馆', EAT],
  ['便利店', BUY],
  ['花园', LIVE],
  ['公寓', LIVE],
  ['大厦', LIVE],
  ['书店', BUY],
  ['火锅', EAT],
  ['药房', CARE],
  ['超市', BUY],
  ['酒店', LIVE],
  ['健身', GO],
  ['?社区卫生服务中心', CARE],
  ['?小学', LIVE],
  ['?口(公交站)', GO],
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
] as const).map(([name, address, longitude, latitude]): MapPlace => ({ name, address, longitude, latitude, colour: CARE }))

const POSITIONS_IN_BLOCK = [[0.5, 0.52], [0.24, 0.22], [0.76, 0.8]]
const FREQUENCIES = [0.92, 0.55, 0.4]

function createPlace(column: number, row: number, spot: number): MapPlace {
  const [east, south] = POSITIONS_IN_BLOCK[spot]
  const street = streetName(row, 'row')
  const [ending, colour] = pickSeeded(KINDS, column, row, spot, 11)
  return {
    ...pointToPosition(gridToPoint(column + east, row + south)),
    name: ending.startsWith('?') ? street + ending.slice(1) : pickSeeded(SHOP_NAMES, column, row, spot, 12) + ending,
    address: ending.includes('公交站') ? '' : `${street}${Math.abs(column) % 500 * 2 + spot + 1}号`,
    colour,
  }
}

/** A park appears as a single place, in its centre. */
function park(column: number, row: number): MapPlace[] {
  const isMiddle = [column, row].every(line => line % STREET_SPACING.road === STREET_SPACING.road / 2)
  const name = `${pickSeeded(SHOP_NAMES, column, row, 13)}公园`
  return isMiddle ? [{ ...pointToPosition(gridToPoint(column, row)), name, address: '', colour: GREEN }] : []
}

const blockOf = (position: Position) => pointToGrid(positionToPoint(position)).map(Math.floor)
const famous = new Map(LANDMARKS.map(place => [blockOf(place).join(), place]))

export function placesOfBlock(column: number, row: number): MapPlace[] {
  const landmark = famous.get(`${column},${row}`)
  if (landmark)
    return [landmark]
  if (isPark(column, row))
    return park(column, row)
  return POSITIONS_IN_BLOCK.map((_, spot) => spot).filter(spot => seededRandom(column, row, spot, 10) < FREQUENCIES[spot]).map(spot => createPlace(column, row, spot))
}

function placesWithin(position: Position, blocks: number): MapPlace[] {
  const [column, row] = blockOf(position)
  const reach = Array.from({ length: 2 * blocks + 1 }, (_, at) => at - blocks)
  return reach.flatMap(east => reach.flatMap(south => placesOfBlock(column + east, row + south)))
}

/** Places within a 15-minute walk, nearest first */
export function placesNear(position: Position): MapPlace[] {
  const away = (place: MapPlace) => metresBetween(place, position)
  return placesWithin(position, 5).sort((one, other) => away(one) - away(other))
}

export interface SearchResult {
  name: string
  address: string
  /** Missing for suggested search words */
  position?: Position
}

const MAX_RESULTS = 20
let listed: SearchResult[] | undefined

/** Suggested words, landmarks, and the places around the centres of three cities */
function createSearchIndex(): SearchResult[] {
  const words = KINDS.filter(([ending]) => !ending.startsWith('?')).map(([name]) => ({ name, address: '' }))
  const centres = ['人民广场', '天安门广场', '西湖'].map(name => LANDMARKS.find(place => place.name === name)!)
  const places = new Set([...LANDMARKS, ...centres.flatMap(centre => placesWithin(centre, 6))])
  return [...words, ...[...places].map(place => ({ name: place.name, address: place.address, position: place }))]
}

export function searchPlaces(words: string): SearchResult[] {
  listed ??= createSearchIndex()
  if (!words)
    return []
  const begins = listed.filter(({ name }) => name.startsWith(words))
  const others = listed.filter(({ name, address }) => !name.startsWith(words) && (name + address).includes(words))
  return [...begins, ...others].slice(0, MAX_RESULTS)
}
