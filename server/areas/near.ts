import type { Call, Routes } from '../kernel'
import type { Greeting, Point } from '../world/whereabouts'
import type { GreeterPage, GreetTotal, NearbyUser } from '@/wire/near'
import { BLOCKED_BY_PEER } from '@/common/refusals'
import { DAY_MS } from '@/common/time/time'
import { allowance } from '../allowance'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { areApart, findBlock, findFriend, users, usersByKey } from '../world/people'
import { distanceBetween, greetings, greetingsTo, KM_PER_DEGREE, pointOf, points, settlersAround } from '../world/whereabouts'

const FAR_KM = 50
/** Nobody's place is told better than this, from however many sides somebody asks. */
const FIELD_KM = 1
const MOST = 100
const PAGE = 20

function place({ fields }: Call): Place {
  const [lng, lat] = [fields.number('lng'), fields.number('lat')]
  if (Math.abs(lng) > 180 || Math.abs(lat) > 90)
    throw new Refusal('位置有误')
  return { lng, lat }
}

type Place = Pick<Point, 'lng' | 'lat'>

/** The middle of the field that a place lies in */
function fieldOf({ lng, lat }: Place): Place {
  const width = FIELD_KM / KM_PER_DEGREE
  return { lng: (Math.floor(lng / width) + 0.5) * width, lat: (Math.floor(lat / width) + 0.5) * width }
}

/** In whole kilometres from field to field: steps within one's own tell nothing new. */
const roughly = (one: Place, other: Place) => Math.max(1, Math.ceil(Number((distanceBetween(fieldOf(one), fieldOf(other)) / FIELD_KM).toFixed(3)))) * FIELD_KM

/** People move, but nobody is in ten places within a minute, nor in thirty within a day. */
const MOVES = [allowance(10, 60_000), allowance(30, DAY_MS)]

/** Whoever has taken his place back begins with a move: the last one isn't kept to compare. */
function mayMove(uid: number, from: Place | undefined, to: Place): void {
  if (!from || distanceBetween(fieldOf(from), fieldOf(to)) > 0)
    MOVES.forEach(take => take(uid))
}

const isGone = (uid: number) => users.get(uid)?.banned !== undefined

/** Without the words of people who don't want to know each other, or whose accounts have ended */
const newestTo = (uid: number) => greetingsTo(uid).filter(({ fid }) => !areApart(fid, uid) && !isGone(fid)).toSorted((one, other) => other.id - one.id)

function show<Distance extends number | undefined>(uid: number, distance: Distance): (NearbyUser & { distance: Distance })[] {
  const user = users.get(uid)
  if (!user || user.banned)
    return []
  const { id, name, motto, gender, userKey } = user
  return [{ id, name, motto, gender, userKey, distance }]
}

function greeted({ actor, fields }: Call): void {
  const user = usersByKey(fields.text('userKey')).at(0)
  if (!user || user.id === actor.id || user.banned)
    throw new Refusal('用户不存在')
  if (findBlock(user.id, actor.id))
    throw new Refusal(BLOCKED_BY_PEER)
  const [here, there] = [pointOf(actor.id), pointOf(user.id)]
  const greeting: Omit<Greeting, 'id'> = {
    fid: actor.id,
    uid: user.id,
    content: fields.filled('content', '请输入打招呼内容'),
    distance: here && there && roughly(here, there),
    createtime: now(),
    seen: false,
  }
  // Who says hello again is heard once.
  greetingsTo(user.id).filter(({ fid }) => fid === actor.id).forEach(({ id }) => greetings.remove(id))
  greetings.add(greeting)
}

export function near(route: Routes) {
  route.post('/near/searchNearby', (call): NearbyUser[] => {
    const { actor, fields } = call
    const here = place(call)
    const known = pointOf(actor.id)
    mayMove(actor.id, known, here)
    known ? points.change(known.id, here) : points.add({ uid: actor.id, ...here })
    const wanted = fields.has('gender') ? fields.number('gender') : undefined
    const told = new Set(points.all().map(({ uid }) => uid))
    return [...points.all(), ...settlersAround(here).filter(({ uid }) => !told.has(uid))]
      .filter(({ uid }) => uid !== actor.id && !areApart(uid, actor.id))
      .flatMap(point => show(point.uid, roughly(here, point)))
      .filter(({ distance, gender }) => distance <= FAR_KM && (wanted === undefined || gender === wanted))
      .sort((one, other) => one.distance - other.distance)
      .slice(0, MOST)
  })
  route.post('/near/delUserPoint', ({ actor }) => {
    const point = pointOf(actor.id)
    if (point)
      points.remove(point.id)
  })

  route.get('/userGreet/greetTotal', ({ actor }): GreetTotal => {
    const fresh = newestTo(actor.id).filter(({ seen }) => !seen)
    return { total: fresh.length, userId: fresh[0]?.fid ?? 0 }
  })
  route.post('/userGreet/addGreet', greeted)
  route.get('/userGreet/addGreetList', ({ actor, fields }): GreeterPage => {
    const all = newestTo(actor.id)
    const first = fields.number('currentPage', 0) * PAGE
    all.filter(({ seen }) => !seen).forEach(({ id }) => greetings.change(id, { seen: true }))
    return {
      totalPages: Math.ceil(all.length / PAGE),
      content: all.slice(first, first + PAGE).flatMap(({ fid, content, distance }) =>
        show(fid, distance).map(person => ({ ...person, content, greetState: Number(!!findFriend(actor.id, fid)) }))),
    }
  })
  route.post('/userGreet/delGreetList', ({ actor }) => {
    greetingsTo(actor.id).forEach(({ id }) => greetings.remove(id))
  })
}
