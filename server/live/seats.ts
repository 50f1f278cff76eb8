import type { LiveRoomState, PendingSeatRequest, TakenSeat } from './roomState'
import type { Seat, SeatList, SeatRequest } from '@/wire/roomEngine'
import { randomUUID } from 'node:crypto'
import { SEAT_REQUEST } from '@/wire/roomEngine'
import { nextUniqueTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { currentBroadcastOf } from '../world/live'
import { nameOf } from '../world/people'
import { findUserFollow } from '../world/userFollows'
import { isRoomManager, isRoomStaff, isSuperUser } from './access'
import { sendEventToParticipantSocket, sendEventToRoomSockets } from './connections'
import { isOnSeat } from './roomState'

const SEATS_FULL = '麦位已满'
const USER_HAS_LEFT = '对方已离开直播间'

export const canModerateRoom = ({ anchor }: LiveRoomState, uid: number) => uid === anchor || isRoomManager(anchor, uid)

export function ensureCanModerateRoom(room: LiveRoomState, uid: number): void {
  if (!canModerateRoom(room, uid))
    throw new Refusal('只有主播和管理员可以操作')
}

export function seatListOf({ seats, seatsVersion: number }: LiveRoomState): SeatList {
  const listed = [...seats].sort(([one], [other]) => one - other).map(([index, { uid, isBanned, isMuted }]): Seat =>
    ({ index, userId: uid, userName: nameOf(uid), isSuper: isSuperUser(uid), isBanned, isMuted }))
  return { number, seats: listed }
}

function publishSeats(room: LiveRoomState, left?: string): void {
  room.seatsVersion = nextUniqueTime()
  sendEventToRoomSockets(room, { hear: 'seats', list: seatListOf(room), left })
}

const seatIndexOf = ({ seats }: LiveRoomState, uid: number) => [...seats].find(([, seat]) => seat.uid === uid)?.[0]

/** Gives the anchor seat 0, which nobody else can take. */
export function assignAnchorSeat(room: LiveRoomState): void {
  if (room.seats.get(0))
    return
  room.seats.set(0, { uid: room.anchor, isBanned: false, isMuted: false })
  publishSeats(room)
}

function takeFreeSeat(room: LiveRoomState, uid: number): void {
  const seatCount = currentBroadcastOf(room.anchor)!.maxSeatCount
  const freeIndex = Array.from({ length: seatCount - 1 }, (_, at) => at + 1).find(index => !room.seats.has(index))
  if (isOnSeat(room, uid))
    return
  if (!freeIndex)
    throw new Refusal(SEATS_FULL)
  room.seats.set(freeIndex, { uid, isBanned: false, isMuted: false })
  publishSeats(room)
}

/** Takes a guest off their seat; returns whether they had one. The anchor keeps seat 0. */
export function vacateSeat(room: LiveRoomState, uid: number): boolean {
  const index = seatIndexOf(room, uid)
  if (!index)
    return false
  room.seats.delete(index)
  publishSeats(room, nameOf(uid))
  return true
}

export const seatApplicationsOf = ({ requests }: LiveRoomState) => [...requests.values()].filter(({ invited }) => !invited)

/**
 * Returns the pending applications and invitations that the user may answer, and the user's own application. A device
 * gets them on joining, because it may have missed them while disconnected.
 */
export const findVisibleSeatRequests = (room: LiveRoomState, uid: number): SeatRequest[] =>
  [...room.requests.values()]
    .filter(({ invited, userId }) => invited ? invited === uid : userId === uid || canModerateRoom(room, uid))
    .map(({ invited, ...request }) => request)

function sendSeatRequest(room: LiveRoomState, request: PendingSeatRequest): void {
  room.requests.set(request.requestId, request)
  const { invited, ...sent } = request
  for (const person of room.participants.values()) {
    if (invited ? person.uid === invited : canModerateRoom(room, person.uid))
      sendEventToParticipantSocket(room, person, { hear: 'request', request: sent })
  }
}

const createRequest = (userId: number) => ({ requestId: randomUUID(), userId, userName: nameOf(userId) })

export function applyForSeat(room: LiveRoomState, uid: number): void {
  if (isOnSeat(room, uid) || seatApplicationsOf(room).some(({ userId }) => userId === uid))
    return
  if (!findUserFollow(uid, room.anchor))
    throw new Refusal('当前仅粉丝可连线，关注一下吧')
  sendSeatRequest(room, { ...createRequest(uid), requestAction: SEAT_REQUEST.application })
}

export function inviteToSeat(room: LiveRoomState, by: number, uid: number): void {
  ensureCanModerateRoom(room, by)
  if (!room.participants.has(uid))
    throw new Refusal(USER_HAS_LEFT)
  if (isOnSeat(room, uid))
    return
  if (room.seats.size >= currentBroadcastOf(room.anchor)!.maxSeatCount)
    throw new Refusal(SEATS_FULL)
  const existing = [...room.requests.values()].find(({ invited, userId }) => invited === uid && userId === by)
  // Inviting again repeats the same invitation, in case the first or its response got lost.
  sendSeatRequest(room, existing ?? { ...createRequest(by), requestAction: SEAT_REQUEST.invitation, invited: uid })
}

/** Removes a seat request, and tells the users who could have answered it. */
function removeSeatRequest(room: LiveRoomState, { requestId, userId, invited }: PendingSeatRequest): void {
  room.requests.delete(requestId)
  for (const person of room.participants.values()) {
    if (person.uid !== userId && (invited ? person.uid === invited : canModerateRoom(room, person.uid)))
      sendEventToParticipantSocket(room, person, { hear: 'withdrawn', requestId })
  }
}

function closeSeatRequest(room: LiveRoomState, request: PendingSeatRequest, result: 'accepted' | 'rejected' | 'cancelled'): void {
  const { requestId, requestAction, userId, invited } = request
  // The guest is whoever would get the seat: the invited user or, for an application, the applicant.
  const guest = invited ?? userId
  const requester = room.participants.get(userId)
  if (requester)
    sendEventToParticipantSocket(room, requester, { hear: 'settled', requestId, result, requestAction, userId: guest, userName: nameOf(guest) })
  removeSeatRequest(room, request)
}

/** Accepts or rejects an application for a seat, or an invitation to one. Accepting gives the guest a seat. */
export function respondToSeatRequest(room: LiveRoomState, uid: number, requestId: string, agrees: boolean): void {
  const request = room.requests.get(requestId)
  if (!request)
    throw new Refusal('该请求已失效')
  const { invited, userId } = request
  if (invited ? invited !== uid : !canModerateRoom(room, uid))
    throw new Refusal('暂无权限')
  const guest = invited ?? userId
  if (agrees)
    takeFreeSeat(room, guest)
  closeSeatRequest(room, request, agrees ? 'accepted' : 'rejected')
  // The guest now has a seat: remove their other applications and invitations.
  if (agrees)
    [...room.requests.values()].filter(other => (other.invited ?? other.userId) === guest).forEach(other => removeSeatRequest(room, other))
}

/** When a user leaves the room, cancels their application and all invitations from or to them. */
export function cancelSeatRequestsInvolving(room: LiveRoomState, uid: number): void {
  for (const request of room.requests.values()) {
    if (request.userId === uid || request.invited === uid)
      closeSeatRequest(room, request, 'cancelled')
  }
}

/** Throws unless `by` may moderate this user. Only the anchor may moderate managers and super users. */
export function ensureCanModerateUser(room: LiveRoomState, by: number, uid: number): void {
  ensureCanModerateRoom(room, by)
  if (uid === room.anchor || (by !== room.anchor && isRoomStaff(room.anchor, uid)))
    throw new Refusal('暂无权限')
}

/** Takes a guest off their seat on behalf of a moderator, and tells the guest's device. */
export function removeFromSeat(room: LiveRoomState, by: number, uid: number): void {
  ensureCanModerateUser(room, by, uid)
  if (!vacateSeat(room, uid))
    return
  const person = room.participants.get(uid)
  if (person)
    sendEventToParticipantSocket(room, person, { hear: 'offSeat' })
}

export function updateSeatMicrophone(room: LiveRoomState, uid: number, changes: Partial<Pick<TakenSeat, 'isBanned' | 'isMuted'>>): void {
  const index = seatIndexOf(room, uid)
  if (index === undefined)
    throw new Refusal('对方不在麦位上')
  room.seats.set(index, { ...room.seats.get(index)!, ...changes })
  publishSeats(room)
}
