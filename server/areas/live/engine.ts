/*
 * Lets apps enter and leave live rooms, send messages in them and manage seats over HTTP. Except
 * for joining and leaving, the routes first call `getJoinedRoom`, which ties the request to the
 * device that joined, and then hand the room to the presence, message or seat functions. An app
 * therefore has to call `/roomEngine/enter` or `/imUserInfo/add`, or join in another way, before
 * the other routes work. Heartbeats and leaving are turned into presence messages, so they share
 * one handler.
 */
import type { Routes, SignedInRequest } from '../../kernel'
import type { LiveRoomState, Participant } from '../../live/roomState'
import type { GuestPage, LiveGroupMessage, RoomEntrance, SeatRequest, SentText } from '@/wire/roomEngine'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { originOf } from '../../files/urls'
import { rankVisibleViewers, summarizeAudience } from '../../live/audience'
import { handlePresenceMessage, joinRoom, removeFromRoom } from '../../live/presence'
import { handleRoomMessage } from '../../live/roomMessages'
import { findOrCreateRoomState, isOnSeat } from '../../live/roomState'
import { applyForSeat, assignAnchorSeat, ensureCanModerateRoom, ensureCanModerateUser, findVisibleSeatRequests, inviteToSeat, removeFromSeat, respondToSeatRequest, seatApplicationsOf, seatListOf, vacateSeat } from '../../live/seats'
import { Refusal } from '../../refusal'
import { currentBroadcastOf } from '../../world/live'
import { nameOf } from '../../world/people'

const PAGE_SIZE = 50

/**
 * Returns the live room that the request names, and the user's record in it; throws unless this device has joined the
 * room.
 */
function getJoinedRoom({ actor, session, fields }: SignedInRequest): { room: LiveRoomState, person: Participant } {
  const room = findOrCreateRoomState(fields.number('roomId'))
  const person = room?.participants.get(actor.id)
  // A room keeps one record per user, with the session that joined. A second device of the same
  // user has another token hash and is refused; a user without a record gives undefined and fails
  // the same test.
  if (!room || person?.session.tokenHash !== session.tokenHash)
    throw new Refusal('您不在该直播间中')
  return { room, person }
}

/**
 * Wraps the message in JSON text, the form in which `handleRoomMessage` takes it. The room id
 * comes from the joined room, not from the caller.
 */
function sendMessage(request: SignedInRequest, message: Pick<LiveGroupMessage, 'type' | 'content' | 'userID'>): void {
  const { room, person } = getJoinedRoom(request)
  handleRoomMessage(room, person, JSON.stringify({ roomId: room.anchor, ...message }))
}

/** Joins and leaves live rooms, and removes viewers from them. */
export function liveRoomPresenceRoutes(route: Routes) {
  route.get('/roomEngine/enter', (request): RoomEntrance => {
    const { session, fields } = request
    const anchor = fields.number('roomId')
    // Has three states: '1' hides the user, any other value shows the user, and a missing field is
    // passed on as undefined, so `joinRoom` can tell "not stated" from "visible".
    const room = joinRoom(session, anchor, fields.has('isHiding') ? fields.text('isHiding') === '1' : undefined)
    // The anchor's user id is the room's id. The seat is assigned before `seatListOf` runs below,
    // so the reply already contains it.
    if (session.userId === anchor)
      assignAnchorSeat(room)
    // Relies on `joinRoom` having succeeded: without a current broadcast, reading `film` would
    // throw.
    const { film } = currentBroadcastOf(anchor)!
    return { ...seatListOf(room), ...summarizeAudience(room), requests: findVisibleSeatRequests(room, session.userId), ticket: '', film: film ? originOf(request) + film : '' }
  })
  /** Joins a room over HTTP, for apps without a WebSocket connection. `/imUserInfo/delete` leaves it. */
  route.post('/imUserInfo/add', ({ session, fields }) => {
    joinRoom(session, fields.number('roomId'))
  })
  // `getJoinedRoom` runs while the message is being built, so a device that hasn't joined gets a
  // refusal instead of a heartbeat.
  route.get('/imUserInfo/userOrRoomHeartbeat', (request): void => handlePresenceMessage(request.session, { type: 3, data: { roomId: String(getJoinedRoom(request).room.anchor) } }))
  // Leaving doesn't go through `getJoinedRoom`, so an app that is no longer in the room isn't
  // refused by that check.
  route.post('/imUserInfo/delete', ({ session, fields }): void => handlePresenceMessage(session, { type: 2, data: { roomId: fields.text('roomId') } }))
  route.post('/roomEngine/kick', (request) => {
    const { room } = getJoinedRoom(request)
    const uid = request.fields.number('userId')
    // Has to precede the removal, because `removeFromRoom` isn't told who is asking.
    ensureCanModerateUser(room, request.actor.id, uid)
    removeFromRoom(room.anchor, uid)
  })
}

/** Sends messages to a live room, also the one that mutes a viewer. */
export function liveRoomMessageRoutes(route: Routes) {
  route.once.post('/roomEngine/text', (request): SentText => {
    const { room, person } = getJoinedRoom(request)
    return handleRoomMessage(room, person, request.fields.text('text'))
  })
  route.get('/imUserInfo/userSendRoomMessage', (request): void => sendMessage(request, { type: ROOM_MESSAGE_TYPE.chat, content: request.fields.text('content') }))
  // Muting travels as a room message like chat, with `userID` naming the viewer. The sender's own
  // record goes along, so `handleRoomMessage` knows who asks.
  route.get('/imUserInfo/forbidReview', (request): void => sendMessage(request, { type: ROOM_MESSAGE_TYPE.forbid, content: '禁言', userID: request.fields.number('userId') }))
}

/** Seats in a live room, and the guests who can be invited to one */
export function liveSeatRoutes(route: Routes) {
  route.post('/roomEngine/seat/apply', (request) => {
    applyForSeat(getJoinedRoom(request).room, request.actor.id)
  })
  route.post('/roomEngine/seat/invite', (request) => {
    inviteToSeat(getJoinedRoom(request).room, request.actor.id, request.fields.number('userId'))
  })
  route.post('/roomEngine/seat/respond', (request) => {
    // Only the exact text 'true' accepts; any other value, such as '1', declines.
    respondToSeatRequest(getJoinedRoom(request).room, request.actor.id, request.fields.text('requestId'), request.fields.text('agree') === 'true')
  })
  route.post('/roomEngine/seat/leave', (request) => {
    vacateSeat(getJoinedRoom(request).room, request.actor.id)
  })
  route.post('/roomEngine/seat/kick', (request) => {
    removeFromSeat(getJoinedRoom(request).room, request.actor.id, request.fields.number('userId'))
  })
  route.get('/roomEngine/seat/applications', (request): SeatRequest[] => {
    const { room } = getJoinedRoom(request)
    // `seatApplicationsOf` takes only the room, so the right to see the list must be checked here.
    ensureCanModerateRoom(room, request.actor.id)
    return seatApplicationsOf(room)
  })
  route.get('/roomEngine/guests', (request): GuestPage => {
    const { room } = getJoinedRoom(request)
    ensureCanModerateRoom(room, request.actor.id)
    const from = request.fields.number('nextSequence', 0)
    // Leaves out people who already have a seat and the user who is asking, since the list is for
    // invitations.
    const guests = rankVisibleViewers(room).filter(({ uid }) => !isOnSeat(room, uid) && uid !== request.actor.id)
    // The sequence is an offset into the filtered list, and 0 means the end: with 120 guests the
    // calls return 50, 100 and then 0.
    return {
      nextSequence: from + PAGE_SIZE < guests.length ? from + PAGE_SIZE : 0,
      userInfoList: guests.slice(from, from + PAGE_SIZE).map(({ uid }) => ({ userId: uid, userName: nameOf(uid) })),
    }
  })
}
