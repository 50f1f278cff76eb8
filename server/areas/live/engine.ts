import type { Call, Routes } from '../../kernel'
import type { House, Person } from '../../live/house'
import type { GuestPage, LiveGroupMessage, RoomEntrance, SeatRequest, SentText } from '@/wire/roomEngine'
import { SAYS } from '@/wire/roomEngine'
import { originOf } from '../../files/addresses'
import { figuresOf, viewersOf } from '../../live/audience'
import { sendText } from '../../live/chat'
import { houseOf, isOnSeat } from '../../live/house'
import { tell } from '../../live/lines'
import { comeIn, goOut, hearPresence } from '../../live/presence'
import { applicationsIn, apply, invite, mustLead, mustOutrank, requestsFor, respond, rise, seatAnchor, seatsIn, takeOff } from '../../live/seats'
import { Refusal } from '../../refusal'
import { roomOf } from '../../world/live'
import { nameOf } from '../../world/people'

const PAGE = 50

/** Only whoever is in a room has a say in it. */
function inside({ actor, session, fields }: Call): { house: House, person: Person } {
  const house = houseOf(fields.number('roomId'))
  const person = house?.people.get(actor.id)
  if (!house || person?.session.tokenHash !== session.tokenHash)
    throw new Refusal('您不在该直播间中')
  return { house, person }
}

function say(call: Call, message: Pick<LiveGroupMessage, 'type' | 'content' | 'userID'>): void {
  const { house, person } = inside(call)
  sendText(house, person, JSON.stringify({ roomId: house.anchor, ...message }))
}

/** The rooms as the room engine keeps them: who is in, who sits where, who may do what, and what is said */
export function engine(route: Routes) {
  route.get('/roomEngine/enter', (call): RoomEntrance => {
    const { session, fields } = call
    const anchor = fields.number('roomId')
    const house = comeIn(session, anchor, fields.has('isHiding') ? fields.text('isHiding') === '1' : undefined)
    if (session.userId === anchor)
      seatAnchor(house)
    const { film } = roomOf(anchor)!
    return { ...seatsIn(house), ...figuresOf(house), requests: requestsFor(house, session.userId), ticket: '', film: film ? originOf(call) + film : '' }
  })
  route.once.post('/roomEngine/text', (call): SentText => {
    const { house, person } = inside(call)
    return sendText(house, person, call.fields.text('text'))
  })

  route.get('/imUserInfo/userSendRoomMessage', (call): void => say(call, { type: SAYS.chat, content: call.fields.text('content') }))
  route.get('/imUserInfo/forbidReview', (call): void => say(call, { type: SAYS.forbid, content: '禁言', userID: call.fields.number('userId') }))

  /** What a client without a line says in place of its presence */
  route.post('/imUserInfo/add', ({ session, fields }) => {
    comeIn(session, fields.number('roomId'))
  })
  route.get('/imUserInfo/userOrRoomHeartbeat', (call): void => hearPresence(call.session, { type: 3, data: { roomId: String(inside(call).house.anchor) } }))
  route.post('/imUserInfo/delete', ({ session, fields }): void => hearPresence(session, { type: 2, data: { roomId: fields.text('roomId') } }))

  route.post('/roomEngine/seat/apply', (call) => {
    apply(inside(call).house, call.actor.id)
  })
  route.post('/roomEngine/seat/invite', (call) => {
    invite(inside(call).house, call.actor.id, call.fields.number('userId'))
  })
  route.post('/roomEngine/seat/respond', (call) => {
    respond(inside(call).house, call.actor.id, call.fields.text('requestId'), call.fields.text('agree') === 'true')
  })
  route.post('/roomEngine/seat/leave', (call) => {
    rise(inside(call).house, call.actor.id)
  })
  route.post('/roomEngine/seat/kick', (call) => {
    takeOff(inside(call).house, call.actor.id, call.fields.number('userId'))
  })
  route.get('/roomEngine/seat/applications', (call): SeatRequest[] => {
    const { house } = inside(call)
    mustLead(house, call.actor.id)
    return applicationsIn(house)
  })
  route.get('/roomEngine/guests', (call): GuestPage => {
    const { house } = inside(call)
    mustLead(house, call.actor.id)
    const from = call.fields.number('nextSequence', 0)
    const guests = viewersOf(house).filter(({ uid }) => !isOnSeat(house, uid) && uid !== call.actor.id)
    return {
      nextSequence: from + PAGE < guests.length ? from + PAGE : 0,
      userInfoList: guests.slice(from, from + PAGE).map(({ uid }) => ({ userId: uid, userName: nameOf(uid) })),
    }
  })
  route.post('/roomEngine/kick', (call) => {
    const { house } = inside(call)
    const uid = call.fields.number('userId')
    mustOutrank(house, call.actor.id, uid)
    const person = house.people.get(uid)
    if (!person)
      return
    tell(house, person, { hear: 'kickedOut' })
    goOut(house, uid)
  })
}
