import type { House, PendingRequest, TakenSeat } from './house'
import type { Seat, SeatList, SeatRequest } from '@/wire/roomEngine'
import { randomUUID } from 'node:crypto'
import { nextTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { roomOf } from '../world/live'
import { nameOf } from '../world/people'
import { findRelation } from '../world/relations'
import { isSafe, isSuperUser, manages } from './entrance'
import { isOnSeat } from './house'
import { tell, tellAll } from './lines'

const FULL = '麦位已满'
const GONE = '对方已离开直播间'

export const leads = ({ anchor }: House, uid: number) => uid === anchor || manages(anchor, uid)

export function mustLead(house: House, uid: number): void {
  if (!leads(house, uid))
    throw new Refusal('只有主播和管理员可以操作')
}

export function seatsIn({ seats, number }: House): SeatList {
  const listed = [...seats].sort(([one], [other]) => one - other).map(([index, { uid, isBanned, isMuted }]): Seat =>
    ({ index, userId: uid, userName: nameOf(uid), isSuper: isSuperUser(uid), isBanned, isMuted }))
  return { number, seats: listed }
}

function changed(house: House, left?: string): void {
  house.number = nextTime()
  tellAll(house, { hear: 'seats', list: seatsIn(house), left })
}

const placeOf = ({ seats }: House, uid: number) => [...seats].find(([, seat]) => seat.uid === uid)?.[0]

/** The anchor's seat is the first and nobody else's. */
export function seatAnchor(house: House): void {
  if (house.seats.get(0))
    return
  house.seats.set(0, { uid: house.anchor, isBanned: false, isMuted: false })
  changed(house)
}

function sit(house: House, uid: number): void {
  const most = roomOf(house.anchor)!.maxSeatCount
  const free = Array.from({ length: most - 1 }, (_, at) => at + 1).find(index => !house.seats.has(index))
  if (isOnSeat(house, uid))
    return
  if (!free)
    throw new Refusal(FULL)
  house.seats.set(free, { uid, isBanned: false, isMuted: false })
  changed(house)
}

/** Answers whether there was a seat to leave. */
export function rise(house: House, uid: number): boolean {
  const place = placeOf(house, uid)
  if (!place)
    return false
  house.seats.delete(place)
  changed(house, nameOf(uid))
  return true
}

export const applicationsIn = ({ requests }: House) => [...requests.values()].filter(({ invited }) => !invited)

/** What concerns this user, who hasn't heard everything after a break */
export const requestsFor = (house: House, uid: number): SeatRequest[] =>
  [...house.requests.values()]
    .filter(({ invited, userId }) => invited ? invited === uid : userId === uid || leads(house, uid))
    .map(({ invited, ...request }) => request)

function ask(house: House, request: PendingRequest): void {
  house.requests.set(request.requestId, request)
  const { invited, ...shown } = request
  for (const person of house.people.values()) {
    if (invited ? person.uid === invited : leads(house, person.uid))
      tell(house, person, { hear: 'request', request: shown })
  }
}

const nameless = (userId: number) => ({ requestId: randomUUID(), userId, userName: nameOf(userId) })

export function apply(house: House, uid: number): void {
  if (isOnSeat(house, uid) || applicationsIn(house).some(({ userId }) => userId === uid))
    return
  if (!findRelation(uid, house.anchor))
    throw new Refusal('当前仅粉丝可连线，关注一下吧')
  ask(house, { ...nameless(uid), requestAction: 4 })
}

export function invite(house: House, by: number, uid: number): void {
  mustLead(house, by)
  if (!house.people.has(uid))
    throw new Refusal(GONE)
  if (isOnSeat(house, uid))
    return
  if (house.seats.size >= roomOf(house.anchor)!.maxSeatCount)
    throw new Refusal(FULL)
  const known = [...house.requests.values()].find(({ invited, userId }) => invited === uid && userId === by)
  // Asked once more, it is the same invitation: the first may not have been read, or its answer got lost.
  ask(house, known ?? { ...nameless(by), requestAction: 5, invited: uid })
}

/** Removes a request from the lists of those who could have answered it. */
function withdraw(house: House, { requestId, userId, invited }: PendingRequest): void {
  house.requests.delete(requestId)
  for (const person of house.people.values()) {
    if (person.uid !== userId && (invited ? person.uid === invited : leads(house, person.uid)))
      tell(house, person, { hear: 'withdrawn', requestId })
  }
}

function settle(house: House, request: PendingRequest, result: 'accepted' | 'rejected' | 'cancelled'): void {
  const { requestId, requestAction, userId, invited } = request
  // The one who asked hears of the other.
  const other = invited ?? userId
  const asker = house.people.get(userId)
  if (asker)
    tell(house, asker, { hear: 'settled', requestId, result, requestAction, userId: other, userName: nameOf(other) })
  withdraw(house, request)
}

export function respond(house: House, uid: number, requestId: string, agrees: boolean): void {
  const request = house.requests.get(requestId)
  if (!request)
    throw new Refusal('该请求已失效')
  const { invited, userId } = request
  if (invited ? invited !== uid : !leads(house, uid))
    throw new Refusal('暂无权限')
  const guest = invited ?? userId
  if (agrees)
    sit(house, guest)
  settle(house, request, agrees ? 'accepted' : 'rejected')
  // On a seat, the guest neither applies nor is invited any more, whichever of the two has led there.
  if (agrees)
    [...house.requests.values()].filter(other => (other.invited ?? other.userId) === guest).forEach(other => withdraw(house, other))
}

/** What somebody has asked or been asked ends when he goes, or sits down by another way. */
export function cancelRequests(house: House, uid: number): void {
  for (const request of house.requests.values()) {
    if (request.userId === uid || request.invited === uid)
      settle(house, request, 'cancelled')
  }
}

/** Nobody but the anchor has power over those who manage the room with him. */
export function mustOutrank(house: House, by: number, uid: number): void {
  mustLead(house, by)
  if (uid === house.anchor || (by !== house.anchor && isSafe(house.anchor, uid)))
    throw new Refusal('暂无权限')
}

export function takeOff(house: House, by: number, uid: number): void {
  mustOutrank(house, by, uid)
  if (!rise(house, uid))
    return
  const person = house.people.get(uid)
  if (person)
    tell(house, person, { hear: 'offSeat' })
}

export function changeSeat(house: House, uid: number, marks: Partial<Pick<TakenSeat, 'isBanned' | 'isMuted'>>): void {
  const place = placeOf(house, uid)
  if (place === undefined)
    throw new Refusal('对方不在麦位上')
  house.seats.set(place, { ...house.seats.get(place)!, ...marks })
  changed(house)
}
