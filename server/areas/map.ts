/*
 * Draws maps as SVG and answers lookups of places, tips, truck routes and addresses. Both drawing
 * routes count against one limit per IP address and pass the drawing to `runFairly` as a function,
 * and `sendSvg` sends the result. The lookups turn positions into text with `formatLocation` and
 * `regionOf`. Coordinates travel as "longitude,latitude" in both directions, so `positionOf` and
 * `formatLocation` must keep the same order.
 */
import type { FastifyReply } from 'fastify'
import type { Fields } from '../fields'
import type { Routes } from '../kernel'
import type { Position } from '../map/grid'
import type { Place, PlaceAddress, PlaceTip } from '@/wire/map'
import { PLACES_PER_PAGE } from '@/wire/map'
import { runFairly } from '../fairQueue'
import { districtAt, findNearestCity } from '../map/cities'
import { drawSvgMapAround, drawSvgTile } from '../map/draw'
import { mapPixelToStreetGrid, positionToMapPixel, streetName, TILE_PX } from '../map/grid'
import { placesNear, suggestMapPlaces } from '../map/places'
import { createTruckRoutePoints } from '../map/road'
import { createRateLimiter } from '../rateLimiter'
import { Refusal } from '../refusal'

const MAX_ZOOM = 18
const MAX_PICTURE_PX = 1024
const MAX_SCALE = 2
const DAY_S = 24 * 3600

/**
 * At most 3000 map tiles a minute for each IP address. Nobody looks at more, and drawing them keeps the server busy.
 */
const limitDrawing = createRateLimiter(3000, 60_000)

function positionOf(fields: Fields, name = 'location'): Position {
  const [longitude, latitude] = fields.text(name).split(',').map(Number)
  // Written as a negated condition because comparisons with NaN are false: "abc,30" and a lone
  // "116" are refused here, whereas testing for `> 180` or `> 85` would let both through.
  if (!(Math.abs(longitude) <= 180 && Math.abs(latitude) <= 85))
    throw new Refusal(`参数有误：${name}`, 400)
  return { longitude, latitude }
}

function integerField(fields: Fields, name: string, min: number, max: number): number {
  const value = fields.number(name)
  // Both bounds are allowed values. `isInteger` also refuses NaN, infinity and fractions, so
  // callers can use the result in powers and slices.
  if (!Number.isInteger(value) || value < min || value > max)
    throw new Refusal(`参数有误：${name}`, 400)
  return value
}

/**
 * Sends a drawing as an SVG file. The content security policy keeps scripts in it from running when somebody opens it
 * as a page.
 */
const sendSvg = (reply: FastifyReply, drawing: string): FastifyReply => reply.headers({
  'content-type': 'image/svg+xml',
  'cache-control': `public, max-age=${DAY_S}`,
  'content-security-policy': 'default-src \'none\'; style-src \'unsafe-inline\'',
}).send(drawing)

const formatLocation = ({ longitude, latitude }: Position) => `${longitude.toFixed(6)},${latitude.toFixed(6)}`

function regionOf(position: Position): Pick<Place, 'pname' | 'cityname' | 'adname'> {
  const city = findNearestCity(position)
  // Without a city, the three names are empty strings rather than undefined.
  return { pname: city?.province ?? '', cityname: city?.name ?? '', adname: city ? districtAt(city, position) : '' }
}

export function mapRoutes(route: Routes) {
  route.open.get('/map/tile/:zoom/:column/:row', async ({ fields, request, reply }): Promise<FastifyReply> => {
    limitDrawing(request.ip)
    const zoom = integerField(fields, 'zoom', 0, MAX_ZOOM)
    // The grid doubles in each direction with every zoom level: zoom 3 allows columns and rows
    // from 0 to 7. `zoom` has to be checked first, since this bound depends on it.
    const last = 2 ** zoom - 1
    const [column, row] = [integerField(fields, 'column', 0, last), integerField(fields, 'row', 0, last)]
    return sendSvg(reply, await runFairly(request.ip, () => drawSvgTile(zoom, column, row)))
  })
  /** Draws the small map of a place in a chat message. `size` is "width*height"; `scale` is 2 for sharp displays. */
  route.open.get('/map/picture', async ({ fields, request, reply }): Promise<FastifyReply> => {
    const [width, height] = fields.text('size', '200*95').split('*').map(Number)
    if (!(width > 0 && width <= MAX_PICTURE_PX && height > 0 && height <= MAX_PICTURE_PX))
      throw new Refusal('参数有误：size', 400)
    // A picture counts by its area in tiles, rounded up, so a large one uses up more of the limit.
    // The size must be checked before this, or NaN could reach the limiter.
    limitDrawing(request.ip, Math.ceil(width * height / TILE_PX ** 2))
    const scale = fields.has('scale') ? integerField(fields, 'scale', 1, MAX_SCALE) : 1
    const [position, zoom] = [positionOf(fields), integerField(fields, 'zoom', 3, MAX_ZOOM)]
    return sendSvg(reply, await runFairly(request.ip, () => drawSvgMapAround(position, zoom, width, height, scale)))
  })

  route.get('/map/around', ({ fields }): Place[] => {
    // Pages start at 1: page 2 skips the first `PLACES_PER_PAGE` places. A page past the end gives
    // an empty list.
    const page = integerField(fields, 'page', 1, 1000)
    return placesNear(positionOf(fields))
      .slice((page - 1) * PLACES_PER_PAGE, page * PLACES_PER_PAGE)
      .map(place => ({ name: place.name, address: place.address, location: formatLocation(place), ...regionOf(place) }))
  })
  // The district goes before the address only if the tip has both an address and a position to
  // find the district by.
  route.get('/map/tips', ({ fields }): PlaceTip[] => suggestMapPlaces(fields.line('keywords', '').trim()).map(tip => ({
    name: tip.name,
    address: tip.address && tip.position ? `${regionOf(tip.position).adname}${tip.address}` : '',
    location: tip.position ? formatLocation(tip.position) : '',
  })))
  route.get('/map/road', ({ fields }): string =>
    createTruckRoutePoints(positionOf(fields, 'origin'), positionOf(fields, 'destination')).map(formatLocation).join(';'))
  route.get('/map/address', ({ fields }): PlaceAddress => {
    const position = positionOf(fields)
    const { pname: province, cityname: city, adname: district } = regionOf(position)
    // The second grid coordinate, rounded to a whole number, picks the nearest street of the 'row'
    // kind; the first coordinate plays no part.
    return { province, city, district, street: streetName(Math.round(mapPixelToStreetGrid(positionToMapPixel(position))[1]), 'row') }
  })
}
