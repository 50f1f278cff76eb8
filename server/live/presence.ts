import type { Broadcast } from '../world/live'
import type { Session } from '../world/sessions'
import type { LiveRoomState } from './roomState'
import type { AnchorEndData, WelcomePacket } from '@/wire/live'
import type { RoomPresenceMessage } from '@/wire/roomEngine'
import { ACTION } from '@/wire/packets'
import { LIVE_ROOM_TIMEOUT_MS } from '@/wire/roomEngine'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { broadcasts, broadcastViewers, broadcastViewersOf, currentBroadcastOf, findBroadcastViewer, lastBroadcastOf } from '../world/live'
import { sessions } from '../world/sessions'
import { fansOf, findUserFollow } from '../world/userFollows'
import { ensureMayEnter, isRoomManager, isSuperUser } from './access'
import { audienceFiguresOf, notifyLiveUser, notifyViewerChange } from './audience'
import { closeLiveSocket, sendToParticipant, sendToRoom } from './connections'
import { payAnchor } from './income'
import { allRoomStates, deleteRoomState, roomStateOf } from './roomState'
import { cancelSeatRequests, leaveSeat } from './seats'

const isSameDevice = (one: Readonly<Session>, other: Readonly<Session>) => one.tokenHash === other.tokenHash

/** Tells followers to update their list of anchors on air. */
export function notifyFollowers(anchor: number): void {
  fansOf(anchor).forEach(({ uid }) => notifyLiveUser(uid, ACTION.liveFollowed, anchor, {}))
}

export function leaveRoom(room: LiveRoomState, uid: number): void {
  const person = room.participants.get(uid)
  if (!person || !room.participants.delete(uid))
    return
  cancelSeatRequests(room, uid)
  leaveSeat(room, uid)
  sendToRoom(room, { hear: 'gone', id: uid })
  if (uid !== room.anchor && !person.isHidden)
    notifyViewerChange(room, uid, ACTION.liveLeft)
}

/** A device can be in only one room: leaves all others, except the user's own. */
function leaveOtherRooms(session: Readonly<Session>, anchor: number): void {
  for (const room of allRoomStates()) {
    const person = room.anchor !== anchor && room.participants.get(session.userId)
    if (person && isSameDevice(person.session, session) && room.anchor !== session.userId)
      leaveRoom(room, session.userId)
  }
}

/** On sign-out, leaves all rooms. An anchor's own room stays open for a while, in case they sign in again. */
export function leaveAllRooms(session: Readonly<Session>): void {
  leaveOtherRooms(session, 0)
  closeLiveSocket(session)
}

/** Adds a user to a room, or updates the device if they are in it already. Throws when they may not enter. */
export function joinRoom(session: Readonly<Session>, anchor: number, isHiding?: boolean): LiveRoomState {
  const { userId: uid } = session
  const { id: broadcast } = ensureMayEnter(uid, anchor)
  const room = roomStateOf(anchor)!
  const existing = room.participants.get(uid)
  const lastSeenAt = performance.now()
  if (existing && !isSameDevice(existing.session, session))
    sendToParticipant(room, existing, { hear: 'elsewhere' })
  const isHidden = isSuperUser(uid) && (isHiding ?? room.hiddenUsers.has(uid))
  room.hiddenUsers[isHidden ? 'add' : 'delete'](uid)
  room.participants.set(uid, { uid, session, isHidden, lastSeenAt })
  if (uid === anchor) {
    room.anchorLastSeenAt = lastSeenAt
    return room
  }
  leaveOtherRooms(session, anchor)
  if (!isHidden && !findBroadcastViewer(broadcast, uid))
    broadcastViewers.add({ broadcast, uid, diamonds: 0 })
  if (!isHidden && (!existing || existing.isHidden))
    notifyViewerChange(room, uid, ACTION.liveEntered)
  return room
}

export function sendWelcome(room: LiveRoomState, uid: number): void {
  const news: WelcomePacket = { roomId: room.anchor, isManage: isRoomManager(room.anchor, uid), isFollow: findUserFollow(uid, room.anchor) ? 0 : 1, ...audienceFiguresOf(room) }
  notifyLiveUser(uid, ACTION.liveWelcome, room.anchor, news)
}

/** Handles a message by which a device joins a room, leaves it, or reports that it's still there. */
export function handlePresenceMessage(session: Readonly<Session>, { type, data }: RoomPresenceMessage): void {
  const { userId: uid } = session
  const anchor = Number(data?.roomId)
  const room = roomStateOf(anchor)
  if (!room || !sessions.get(session.id))
    return
  const present = room.participants.get(uid)
  const isHere = !!present && isSameDevice(present.session, session)
  if (type === 2) {
    // The anchor leaves by ending the broadcast.
    if (isHere && uid !== anchor)
      leaveRoom(room, uid)
    return
  }
  if (type === 3 && isHere) {
    present.lastSeenAt = performance.now()
    if (uid === anchor)
      room.anchorLastSeenAt = present.lastSeenAt
    return
  }
  try {
    joinRoom(session, anchor, data.isHiding === undefined ? undefined : String(data.isHiding) === '1')
    if (uid !== anchor)
      sendWelcome(room, uid)
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
  }
}

export function endBroadcast({ id, uid: anchor }: Readonly<Broadcast>): void {
  const room = roomStateOf(anchor)
  payAnchor(broadcasts.change(id, { endTime: now() }))
  if (room)
    sendToRoom(room, { hear: 'dismissed' })
  deleteRoomState(anchor)
  notifyFollowers(anchor)
}

/** The summary of the anchor's last broadcast */
export function broadcastSummaryOf(anchor: number): AnchorEndData {
  const broadcast = lastBroadcastOf(anchor)
  if (!broadcast)
    throw new Refusal('您还没有开播')
  const { id, startTime, endTime, giveNum } = broadcast
  const seen = broadcastViewersOf(id)
  const until = endTime || now()
  return {
    startRoomTime: startTime,
    endRoomTime: until,
    gainDiamond: seen.reduce((sum, { diamonds }) => sum + diamonds, 0),
    increaseFans: fansOf(anchor).filter(({ createtime = 0 }) => createtime >= startTime && createtime <= until).length,
    audienceNum: seen.length,
    watchFansNum: seen.filter(({ uid }) => findUserFollow(uid, anchor)).length,
    giveGiftUserNum: seen.filter(({ diamonds }) => diamonds > 0).length,
    likeNum: giveNum,
  }
}

/** Removes viewers whose devices have stopped sending heartbeats, and ends the rooms of silent anchors. */
export function removeSilentUsers(at = performance.now()): void {
  const isGone = (lastSeenAt: number) => at - lastSeenAt > LIVE_ROOM_TIMEOUT_MS
  for (const room of allRoomStates()) {
    const broadcast = currentBroadcastOf(room.anchor)!
    if (isGone(room.anchorLastSeenAt) && !broadcast.film) {
      endBroadcast(broadcast)
      continue
    }
    for (const { uid, lastSeenAt } of [...room.participants.values()]) {
      if (uid !== room.anchor && isGone(lastSeenAt))
        leaveRoom(room, uid)
    }
  }
}

const CHECK_INTERVAL_MS = 5000
setInterval(() => removeSilentUsers(), CHECK_INTERVAL_MS).unref()
