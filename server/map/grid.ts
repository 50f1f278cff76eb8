/**
 * The map of the local server is invented: streets everywhere follow a bent grid over the whole world, from which
 * blocks, parks and addresses are computed. A point is a pixel of the whole world map at `BLOCK_ZOOM`, where a block is
 * `BLOCK_PX` wide.
 */
export type Point = readonly [x: number, y: number]

export interface Position {
  latitude: number
  longitude: number
}

export const TILE_PX = 256
/** The zoom level at which a block (about 250 m in China) is as large as a tile */
export const BLOCK_ZOOM = 17
const BLOCK_PX = TILE_PX
const MAP_SIDE_PX = TILE_PX * 2 ** BLOCK_ZOOM

export function positionToMapPixel({ latitude, longitude }: Position): Point {
  const sine = Math.sin(latitude * Math.PI / 180)
  return [(longitude + 180) / 360 * MAP_SIDE_PX, (0.5 - Math.log((1 + sine) / (1 - sine)) / 4 / Math.PI) * MAP_SIDE_PX]
}

export function mapPixelToPosition([x, y]: Point): Position {
  const latitude = Math.atan(Math.sinh(Math.PI * (1 - 2 * y / MAP_SIDE_PX))) * 180 / Math.PI
  return { latitude, longitude: x / MAP_SIDE_PX * 360 - 180 }
}

const EARTH_RADIUS_M = 6_371_000
const radians = (degrees: number) => degrees * Math.PI / 180

export function metresBetween(one: Position, other: Position): number {
  const [north, east] = [radians(other.latitude - one.latitude), radians(other.longitude - one.longitude)]
  return EARTH_RADIUS_M * Math.hypot(north, east * Math.cos(radians((one.latitude + other.latitude) / 2)))
}

/** A pseudorandom number from 0 to 1, always the same for the same arguments */
export function seededRandomNumber(...numbers: number[]): number {
  let hash = 0x2F6E2B1
  for (const number of numbers) {
    hash = Math.imul(hash ^ Math.floor(number), 0x5BD1E995)
    hash ^= hash >>> 15
  }
  hash = Math.imul(hash ^ hash >>> 13, 0x85EBCA6B)
  return ((hash ^ hash >>> 16) >>> 0) / 2 ** 32
}

export const pickSeeded = <T>(list: ArrayLike<T>, ...numbers: number[]): T => list[Math.floor(seededRandomNumber(...numbers) * list.length)]

/** How far a street crossing is moved from its place in a straight grid, so that streets look natural */
const bend = (x: number, y: number): Point => [
  11_000 * Math.sin(y / 70_000) + 500 * Math.sin(y / 4700 + 1) + 55 * Math.sin(x / 610 + y / 830),
  -11_000 * Math.sin(x / 70_000) + 500 * Math.sin(x / 5300) + 55 * Math.sin(x / 790 - y / 560),
]

/** Returns the point at a column and row of the street grid. At whole numbers, streets cross. */
export function streetGridToMapPixel(column: number, row: number): Point {
  const [x, y] = [column * BLOCK_PX, row * BLOCK_PX]
  const [east, south] = bend(x, y)
  return [x + east, y + south]
}

/** Returns the column and row of the street grid at a point, with fractions. */
export function mapPixelToStreetGrid([x, y]: Point): Point {
  let [column, row] = [x, y]
  for (let iteration = 0; iteration < 12; iteration++) {
    const [east, south] = bend(column, row)
    column = x - east
    row = y - south
  }
  return [column / BLOCK_PX, row / BLOCK_PX]
}

/** Distance between neighbouring streets of each kind, in blocks */
export const STREET_SPACING = { motorway: 32, avenue: 8, road: 4, lane: 1 } as const
export type StreetKind = keyof typeof STREET_SPACING

/** Whether a block belongs to a park. A park fills the whole area between four roads. */
export function isParkBlock(column: number, row: number): boolean {
  return seededRandomNumber(Math.floor(column / STREET_SPACING.road), Math.floor(row / STREET_SPACING.road), 7) < 0.09
}

const FIRST_CHARACTERS = '文青和云明长春江兴安永南新学嘉华东景'
const SECOND_CHARACTERS = '一禾平溪湖宁晖汇乐康园泰府桥苑庆丰林'

/** Returns the name of the street that follows a row or column of the grid. */
export function streetName(line: number, along: 'row' | 'column'): string {
  const name = pickSeeded(FIRST_CHARACTERS, line, 1, along.length) + pickSeeded(SECOND_CHARACTERS, line, 2, along.length)
  const wide = line % STREET_SPACING.road === 0
  return name + (along === 'row' ? wide ? '路' : '巷' : wide ? '大街' : '街')
}
