import type { Routes, SignedInRequest } from '../kernel'
import type { Greeting, UserLocation } from '../world/locations'
import type { GreeterPage, GreetTotal, NearbyUser } from '@/wire/near'
import { BLOCKED_BY_PEER } from '@/common/messageRefusals'
import { DAY_MS } from '@/common/time/time'
import { now } from '../clock'
import { createRateLimiter } from '../rateLimiter'
import { Refusal } from '../refusal'
import { distanceInKm, greetings, greetingsTo, KM_PER_DEGREE, locationOf, simulatedUserLocationsNear, userLocations } from '../world/locations'
import { findBlock, findFriend, hasBlockBetween, users, usersByKey } from '../world/people'

const MAX_DISTANCE_KM = 50
/**
 * The width of a grid cell. Distances between users are computed from cell to cell, so that nobody can find out an
 * exact position by searching from several places.
 */
const CELL_KM = 1
const MAX_RESULTS = 100
const PAGE_SIZE = 20

function getPosition({ fields }: SignedInRequest): Place {
  const [lng, lat] = [fields.number('lng'), fields.number('lat')]
  if (Math.abs(lng) > 180 || Math.abs(lat) > 90)
    throw new Refusal('位置有误')
  return { lng, lat }
}

type Place = Pick<UserLocation, 'lng' | 'lat'>

/** Returns the centre of the grid cell that contains a position. */
function cellCentreOf({ lng, lat }: Place): Place {
  const width = CELL_KM / KM_PER_DEGREE
  return { lng: (Math.floor(lng / width) + 0.5) * width, lat: (Math.floor(lat / width) + 0.5) * width }
}

/** Returns the distance between the grid cells of two positions, in whole kilometres and at least one. */
const roundedDistanceKm = (one: Place, other: Place) => Math.max(1, Math.ceil(Number((distanceInKm(cellCentreOf(one), cellCentreOf(other)) / CELL_KM).toFixed(3)))) * CELL_KM

/**
 * How often a user may search from another grid cell: ten times a minute and 30 times a day. Real people move less;
 * somebody who wants to locate a user would need more.
 */
const MOVE_LIMITS = [createRateLimiter(10, 60_000), createRateLimiter(30, DAY_MS)]

/**
 * Throws when the user moves too often. A search from another grid cell counts as a move, and also each search without
 * a stored position: otherwise deleting it would get around the limit.
 */
function limitMoves(uid: number, from: Place | undefined, to: Place): void {
  if (!from || distanceInKm(cellCentreOf(from), cellCentreOf(to)) > 0)
    MOVE_LIMITS.forEach(take => take(uid))
}

const isGone = (uid: number) => users.get(uid)?.banned !== undefined

/** Returns the greetings to a user, latest first, without those from blocked, disabled or cancelled accounts. */
const latestGreetingsTo = (uid: number) => greetingsTo(uid).filter(({ fid }) => !hasBlockBetween(fid, uid) && !isGone(fid)).toSorted((one, other) => other.id - one.id)

function toNearbyUser<Distance extends number | undefined>(uid: number, distance: Distance): (NearbyUser & { distance: Distance })[] {
  const user = users.get(uid)
  if (!user || user.banned)
    return []
  const { id, name, motto, gender, userKey } = user
  return [{ id, name, motto, gender, userKey, distance }]
}

function sendGreeting({ actor, fields }: SignedInRequest): void {
  const user = usersByKey(fields.text('userKey')).at(0)
  if (!user || user.id === actor.id || user.banned)
    throw new Refusal('用户不存在')
  if (findBlock(user.id, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  const [here, there] = [locationOf(actor.id), locationOf(user.id)]
  const greeting: Omit<Greeting, 'id'> = {
    fid: actor.id,
    uid: user.id,
    content: fields.requiredLine('content', '请输入打招呼内容'),
    distance: here && there && roundedDistanceKm(here, there),
    createtime: now(),
    seen: false,
  }
  // A new greeting replaces the sender's earlier one.
  greetingsTo(user.id).filter(({ fid }) => fid === actor.id).forEach(({ id }) => greetings.remove(id))
  greetings.add(greeting)
}

export function nearbyUserAndGreetingRoutes(route: Routes) {
  route.post('/near/searchNearby', (request): NearbyUser[] => {
    const { actor, fields } = request
    const here = getPosition(request)
    const lastLocation = locationOf(actor.id)
    limitMoves(actor.id, lastLocation, here)
    lastLocation ? userLocations.change(lastLocation.id, here) : userLocations.add({ uid: actor.id, ...here })
    const selectedGender = fields.has('gender') ? fields.number('gender') : undefined
    const located = new Set(userLocations.all().map(({ uid }) => uid))
    return [...userLocations.all(), ...simulatedUserLocationsNear(here).filter(({ uid }) => !located.has(uid))]
      .filter(({ uid }) => uid !== actor.id && !hasBlockBetween(uid, actor.id))
      .flatMap(point => toNearbyUser(point.uid, roundedDistanceKm(here, point)))
      .filter(({ distance, gender }) => distance <= MAX_DISTANCE_KM && (selectedGender === undefined || gender === selectedGender))
      .sort((one, other) => one.distance - other.distance)
      .slice(0, MAX_RESULTS)
  })
  route.post('/near/delUserPoint', ({ actor }) => {
    const point = locationOf(actor.id)
    if (point)
      userLocations.remove(point.id)
  })

  route.get('/userGreet/greetTotal', ({ actor }): GreetTotal => {
    const unseen = latestGreetingsTo(actor.id).filter(({ seen }) => !seen)
    return { total: unseen.length, userId: unseen[0]?.fid ?? 0 }
  })
  route.post('/userGreet/addGreet', sendGreeting)
  route.get('/userGreet/addGreetList', ({ actor, fields }): GreeterPage => {
    const all = latestGreetingsTo(actor.id)
    const first = fields.number('currentPage', 0) * PAGE_SIZE
    all.filter(({ seen }) => !seen).forEach(({ id }) => greetings.change(id, { seen: true }))
    return {
      totalPages: Math.ceil(all.length / PAGE_SIZE),
      content: all.slice(first, first + PAGE_SIZE).flatMap(({ fid, content, distance }) =>
        toNearbyUser(fid, distance).map(person => ({ ...person, content, greetState: Number(!!findFriend(actor.id, fid)) }))),
    }
  })
  route.post('/userGreet/delGreetList', ({ actor }) => {
    greetingsTo(actor.id).forEach(({ id }) => greetings.remove(id))
  })
}
