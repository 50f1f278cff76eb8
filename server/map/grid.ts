/**
 * The local map has streets everywhere. They follow a bent grid over the whole world, from which blocks, parks and
 * addresses are computed. Points are pixels of the most detailed map, which is `SIDE` wide; a block measures `BLOCK`
 * pixels.
 */
export type Point = readonly [x: number, y: number]

export interface Position {
  latitude: number
  longitude: number
}

export const TILE = 256
/** The zoom level at which a block (about 200 m) is as large as a tile */
export const BLOCK_ZOOM = 17
const BLOCK = TILE
const SIDE = TILE * 2 ** BLOCK_ZOOM

export function positionToPoint({ latitude, longitude }: Position): Point {
  const sine = Math.sin(latitude * Math.PI / 180)
  return [(longitude + 180) / 360 * SIDE, (0.5 - Math.log((1 + sine) / (1 - sine)) / 4 / Math.PI) * SIDE]
}

export function pointToPosition([x, y]: Point): Position {
  const latitude = Math.atan(Math.sinh(Math.PI * (1 - 2 * y / SIDE))) * 180 / Math.PI
  return { latitude, longitude: x / SIDE * 360 - 180 }
}

const EARTH_M = 6_371_000
const radians = (degrees: number) => degrees * Math.PI / 180

export function metresBetween(one: Position, other: Position): number {
  const [north, east] = [radians(other.latitude - one.latitude), radians(other.longitude - one.longitude)]
  return EARTH_M * Math.hypot(north, east * Math.cos(radians((one.latitude + other.latitude) / 2)))
}

/** A pseudorandom number from 0 to 1, always the same for the same arguments */
export function seededRandom(...numbers: number[]): number {
  let hash = 0x2F6E2B1
  for (const number of numbers) {
    hash = Math.imul(hash ^ Math.floor(number), 0x5BD1E995)
    hash ^= hash >>> 15
  }
  hash = Math.imul(hash ^ hash >>> 13, 0x85EBCA6B)
  return ((hash ^ hash >>> 16) >>> 0) / 2 ** 32
}

export const pickSeeded = <T>(list: ArrayLike<T>, ...numbers: number[]): T => list[Math.floor(seededRandom(...numbers) * list.length)]

/** How far the grid is bent at a point, so that streets look natural */
const bend = (x: number, y: number): Point => [
  11_000 * Math.sin(y / 70_000) + 500 * Math.sin(y / 4700 + 1) + 55 * Math.sin(x / 610 + y / 830),
  -11_000 * Math.sin(x / 70_000) + 500 * Math.sin(x / 5300) + 55 * Math.sin(x / 790 - y / 560),
]

/** The point at a grid coordinate; whole numbers are street crossings. */
export function gridToPoint(column: number, row: number): Point {
  const [x, y] = [column * BLOCK, row * BLOCK]
  const [east, south] = bend(x, y)
  return [x + east, y + south]
}

/** The grid coordinate of a point */
export function pointToGrid([x, y]: Point): Point {
  let [column, row] = [x, y]
  for (let nearer = 0; nearer < 12; nearer++) {
    const [east, south] = bend(column, row)
    column = x - east
    row = y - south
  }
  return [column / BLOCK, row / BLOCK]
}

/** Distance between streets of each kind, in blocks */
export const STREET_SPACING = { motorway: 32, avenue: 8, road: 4, lane: 1 } as const
export type StreetKind = keyof typeof STREET_SPACING

/** Whether the area between four roads, to which this block belongs, is a park */
export function isPark(column: number, row: number): boolean {
  return seededRandom(Math.floor(column / STREET_SPACING.road), Math.floor(row / STREET_SPACING.road), 7) < 0.09
}

const FIRST = '文青和云明长春江兴安永南新学嘉华东景'
const SECOND = '一禾平溪湖宁晖汇乐康园泰府桥苑庆丰林'

/** The name of a street, the same along its whole length */
export function streetName(line: number, along: 'row' | 'column'): string {
  const name = pickSeeded(FIRST, line, 1, along.length) + pickSeeded(SECOND, line, 2, along.length)
  const wide = line % STREET_SPACING.road === 0
  return name + (along === 'row' ? wide ? '路' : '巷' : wide ? '大街' : '街')
}
