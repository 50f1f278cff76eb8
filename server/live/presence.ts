import type { Broadcast } from '../world/live'
import type { Session } from '../world/sessions'
import type { House } from './house'
import type { AnchorEndData, WelcomeNews } from '@/wire/live'
import type { RoomPresenceMessage } from '@/wire/roomEngine'
import { ACTION } from '@/wire/packets'
import { ROOM_SILENCE_MS } from '@/wire/roomEngine'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { broadcasts, findVisit, lastRoomOf, roomOf, visits, visitsOf } from '../world/live'
import { fansOf, findRelation } from '../world/relations'
import { sessions } from '../world/sessions'
import { figuresOf, mention, tellOfViewer } from './audience'
import { isSuperUser, manages, mayEnter } from './entrance'
import { allHouses, closeHouse, houseOf } from './house'
import { payAnchor } from './income'
import { hangUp, tell, tellAll } from './lines'
import { cancelRequests, rise } from './seats'

const isSame = (one: Readonly<Session>, other: Readonly<Session>) => one.tokenHash === other.tokenHash

/** Followers see the anchor among those who are on air, or no longer. */
export function tellFollowers(anchor: number): void {
  fansOf(anchor).forEach(({ uid }) => mention(uid, ACTION.liveFollowed, anchor, {}))
}

export function goOut(house: House, uid: number): void {
  const person = house.people.get(uid)
  if (!person || !house.people.delete(uid))
    return
  cancelRequests(house, uid)
  rise(house, uid)
  tellAll(house, { hear: 'gone', id: uid })
  if (uid !== house.anchor && !person.isHidden)
    tellOfViewer(house, uid, ACTION.liveLeft)
}

/** A device is in one room at a time. */
function leaveOthers(session: Readonly<Session>, anchor: number): void {
  for (const house of allHouses()) {
    const person = house.anchor !== anchor && house.people.get(session.userId)
    if (person && isSame(person.session, session) && house.anchor !== session.userId)
      goOut(house, session.userId)
  }
}

/** Whoever has signed out is in no room any more; an anchor's own ends with the silence, unless he comes back. */
export function leaveRooms(session: Readonly<Session>): void {
  leaveOthers(session, 0)
  hangUp(session)
}

/** Lets a user into a room; who is inside already stays there. Throws when it isn't open to him. */
export function comeIn(session: Readonly<Session>, anchor: number, hides?: boolean): House {
  const { userId: uid } = session
  const { id: broadcast } = mayEnter(uid, anchor)
  const house = houseOf(anchor)!
  const present = house.people.get(uid)
  const heardAt = performance.now()
  if (present && !isSame(present.session, session))
    tell(house, present, { hear: 'elsewhere' })
  const isHidden = isSuperUser(uid) && (hides ?? house.hidden.has(uid))
  house.hidden[isHidden ? 'add' : 'delete'](uid)
  house.people.set(uid, { uid, session, isHidden, heardAt })
  if (uid === anchor) {
    house.anchorHeardAt = heardAt
    return house
  }
  leaveOthers(session, anchor)
  if (!isHidden && !findVisit(broadcast, uid))
    visits.add({ broadcast, uid, diamonds: 0 })
  if (!isHidden && (!present || present.isHidden))
    tellOfViewer(house, uid, ACTION.liveEntered)
  return house
}

export function welcome(house: House, uid: number): void {
  const news: WelcomeNews = { roomId: house.anchor, isManage: manages(house.anchor, uid), isFollow: findRelation(uid, house.anchor) ? 0 : 1, ...figuresOf(house) }
  mention(uid, ACTION.liveWelcome, house.anchor, news)
}

/** What a line says of its user */
export function hearPresence(session: Readonly<Session>, { type, data }: RoomPresenceMessage): void {
  const { userId: uid } = session
  const anchor = Number(data?.roomId)
  const house = houseOf(anchor)
  if (!house || !sessions.get(session.id))
    return
  const present = house.people.get(uid)
  const isHere = !!present && isSame(present.session, session)
  if (type === 2) {
    // An anchor goes by ending the room.
    if (isHere && uid !== anchor)
      goOut(house, uid)
    return
  }
  if (type === 3 && isHere) {
    present.heardAt = performance.now()
    if (uid === anchor)
      house.anchorHeardAt = present.heardAt
    return
  }
  try {
    comeIn(session, anchor, data.isHiding === undefined ? undefined : String(data.isHiding) === '1')
    if (uid !== anchor)
      welcome(house, uid)
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
  }
}

export function endRoom({ id, uid: anchor }: Readonly<Broadcast>): void {
  const house = houseOf(anchor)
  payAnchor(broadcasts.change(id, { endTime: now() }))
  if (house)
    tellAll(house, { hear: 'dismissed' })
  closeHouse(anchor)
  tellFollowers(anchor)
}

/** The figures of the anchor's last broadcast, whoever has ended it */
export function figuresOfEnd(anchor: number): AnchorEndData {
  const broadcast = lastRoomOf(anchor)
  if (!broadcast)
    throw new Refusal('您还没有开播')
  const { id, startTime, endTime, giveNum } = broadcast
  const seen = visitsOf(id)
  const until = endTime || now()
  return {
    startRoomTime: startTime,
    endRoomTime: until,
    gainDiamond: seen.reduce((sum, { diamonds }) => sum + diamonds, 0),
    increaseFans: fansOf(anchor).filter(({ createtime = 0 }) => createtime >= startTime && createtime <= until).length,
    audienceNum: seen.length,
    watchFansNum: seen.filter(({ uid }) => findRelation(uid, anchor)).length,
    giveGiftUserNum: seen.filter(({ diamonds }) => diamonds > 0).length,
    likeNum: giveNum,
  }
}

/** Who hasn't been heard for long enough has gone, and the room with its anchor. */
export function dropSilent(at = performance.now()): void {
  const isGone = (heardAt: number) => at - heardAt > ROOM_SILENCE_MS
  for (const house of allHouses()) {
    const broadcast = roomOf(house.anchor)!
    if (isGone(house.anchorHeardAt) && !broadcast.film) {
      endRoom(broadcast)
      continue
    }
    for (const { uid, heardAt } of [...house.people.values()]) {
      if (uid !== house.anchor && isGone(heardAt))
        goOut(house, uid)
    }
  }
}

const LOOK_MS = 5000
setInterval(() => dropSilent(), LOOK_MS).unref()
