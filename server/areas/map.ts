import type { FastifyReply } from 'fastify'
import type { Fields } from '../fields'
import type { Routes } from '../kernel'
import type { Position } from '../map/plan'
import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { PAGE_OF_PLACES } from '@/wire/map'
import { allowance } from '../allowance'
import { runFairly } from '../fairQueue'
import { cityAt, districtAt } from '../map/cities'
import { drawAround, drawTile } from '../map/draw'
import { placesNear, search } from '../map/places'
import { inGrid, streetName, TILE, toPoint } from '../map/plan'
import { roadBetween } from '../map/road'
import { Refusal } from '../refusal'

const DEEPEST_ZOOM = 18
const LARGEST_PX = 1024
const LARGEST_SCALE = 2
const A_DAY_S = 24 * 3600

/** So many tiles a minute are more than anybody looks at. Maps are drawn for everybody, one place at a time. */
const mayDraw = allowance(3000, 60_000)

function positionOf(fields: Fields, name = 'location'): Position {
  const [longitude, latitude] = fields.text(name).split(',').map(Number)
  if (!(Math.abs(longitude) <= 180 && Math.abs(latitude) <= 85))
    throw new Refusal(`参数有误：${name}`, 400)
  return { longitude, latitude }
}

function whole(fields: Fields, name: string, least: number, most: number): number {
  const value = fields.number(name)
  if (!Number.isInteger(value) || value < least || value > most)
    throw new Refusal(`参数有误：${name}`, 400)
  return value
}

/** A script in a drawing that is opened by itself would run as one of this site. */
const send = (reply: FastifyReply, drawing: string): FastifyReply => reply.headers({
  'content-type': 'image/svg+xml',
  'cache-control': `public, max-age=${A_DAY_S}`,
  'content-security-policy': 'default-src \'none\'; style-src \'unsafe-inline\'',
}).send(drawing)

const locationOf = ({ longitude, latitude }: Position) => `${longitude.toFixed(6)},${latitude.toFixed(6)}`

function regionOf(position: Position): Pick<Place, 'pname' | 'cityname' | 'adname'> {
  const city = cityAt(position)
  return { pname: city?.province ?? '', cityname: city?.name ?? '', adname: city ? districtAt(city, position) : '' }
}

export function map(route: Routes) {
  route.open.get('/map/tile/:zoom/:column/:row', async ({ fields, request, reply }): Promise<FastifyReply> => {
    mayDraw(request.ip)
    const zoom = whole(fields, 'zoom', 0, DEEPEST_ZOOM)
    const last = 2 ** zoom - 1
    const [column, row] = [whole(fields, 'column', 0, last), whole(fields, 'row', 0, last)]
    return send(reply, await runFairly(request.ip, () => drawTile(zoom, column, row)))
  })
  /** A small map to stand in a message: `size` is "width*height", `scale` 2 for sharp screens. */
  route.open.get('/map/picture', async ({ fields, request, reply }): Promise<FastifyReply> => {
    const [width, height] = fields.text('size', '200*95').split('*').map(Number)
    if (!(width > 0 && width <= LARGEST_PX && height > 0 && height <= LARGEST_PX))
      throw new Refusal('参数有误：size', 400)
    mayDraw(request.ip, Math.ceil(width * height / TILE ** 2))
    const enlarged = fields.has('scale') ? whole(fields, 'scale', 1, LARGEST_SCALE) : 1
    const [position, zoom] = [positionOf(fields), whole(fields, 'zoom', 3, DEEPEST_ZOOM)]
    return send(reply, await runFairly(request.ip, () => drawAround(position, zoom, width, height, enlarged)))
  })

  route.get('/map/around', ({ fields }): Place[] => {
    const page = whole(fields, 'page', 1, 1000)
    return placesNear(positionOf(fields))
      .slice((page - 1) * PAGE_OF_PLACES, page * PAGE_OF_PLACES)
      .map(place => ({ name: place.name, address: place.address, location: locationOf(place), ...regionOf(place) }))
  })
  route.get('/map/tips', ({ fields }): PlaceTip[] => search(fields.line('keywords', '').trim()).map(tip => ({
    name: tip.name,
    address: tip.address && tip.position ? `${regionOf(tip.position).adname}${tip.address}` : '',
    location: tip.position ? locationOf(tip.position) : '',
  })))
  route.get('/map/road', ({ fields }): string =>
    roadBetween(positionOf(fields, 'origin'), positionOf(fields, 'destination')).map(locationOf).join(';'))
  route.get('/map/address', ({ fields }): PlaceAddress => {
    const position = positionOf(fields)
    const { pname: province, cityname: city, adname: district } = regionOf(position)
    return { province, city, district, street: streetName(Math.round(inGrid(toPoint(position))[1]), 'row') }
  })
}
