import type { Broadcast } from '../world/live'
import type { Session } from '../world/sessions'
import type { LiveRoomState } from './roomState'
import type { AnchorEndData, WelcomePacket } from '@/wire/live'
import type { RoomPresenceMessage } from '@/wire/roomEngine'
import { ACTION } from '@/wire/packets'
import { LIVE_ROOM_TIMEOUT_MS, ROOM_PRESENCE } from '@/wire/roomEngine'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { broadcasts, broadcastViewers, broadcastViewersOf, currentBroadcastOf, findBroadcastViewer, findRoomManager, lastBroadcastOf, roomManagers } from '../world/live'
import { sessions } from '../world/sessions'
import { fansOf, findUserFollow } from '../world/userFollows'
import { ensureCanEnterRoom, isRoomManager, isSuperUser } from './access'
import { notifyViewerChange, sendLivePacketToUser, summarizeAudience } from './audience'
import { sendEventToParticipantSocket, sendEventToRoomSockets } from './connections'
import { creditBroadcastEarnings } from './income'
import { allRoomStates, deleteRoomState, findOrCreateRoomState } from './roomState'
import { cancelSeatRequestsInvolving, vacateSeat } from './seats'

const isSameDevice = (one: Readonly<Session>, other: Readonly<Session>) => one.tokenHash === other.tokenHash

/** When a broadcast starts or ends, tells the anchor's followers to update their list of anchors on air. */
export function notifyFollowersOfLiveChange(anchor: number): void {
  fansOf(anchor).forEach(({ uid }) => sendLivePacketToUser(uid, ACTION.liveFollowed, anchor, {}))
}

function leaveRoom(room: LiveRoomState, uid: number): void {
  const person = room.participants.get(uid)
  if (!person || !room.participants.delete(uid))
    return
  cancelSeatRequestsInvolving(room, uid)
  vacateSeat(room, uid)
  sendEventToRoomSockets(room, { hear: 'gone', id: uid })
  if (uid !== room.anchor && !person.isHidden)
    notifyViewerChange(room, uid, ACTION.liveLeft)
}

/** Makes a user leave the anchor's room, and tells their device. */
export function removeFromRoom(anchor: number, uid: number): void {
  const room = findOrCreateRoomState(anchor)
  const person = room?.participants.get(uid)
  if (!room || !person)
    return
  sendEventToParticipantSocket(room, person, { hear: 'kickedOut' })
  leaveRoom(room, uid)
}

/** Removes somebody whom the anchor has blocked, or who was banned, from the anchor's room and its managers. */
export function removeBannedUser(anchor: number, uid: number): void {
  const manager = findRoomManager(anchor, uid)
  if (manager)
    roomManagers.remove(manager.id)
  removeFromRoom(anchor, uid)
}

/** Leaves all rooms but that of `anchor`, because a device can be in only one. The user's own broadcast goes on. */
function leaveOtherRooms(session: Readonly<Session>, anchor: number): void {
  for (const room of allRoomStates()) {
    const person = room.anchor !== anchor && room.participants.get(session.userId)
    if (person && isSameDevice(person.session, session) && room.anchor !== session.userId)
      leaveRoom(room, session.userId)
  }
}

/**
 * Leaves the live rooms that a device is watching, because its session ends. The user's own broadcast goes on until its
 * heartbeats time out, in case the user signs in again.
 */
export const leaveWatchedLiveRooms = (session: Readonly<Session>): void => leaveOtherRooms(session, 0)

/**
 * Adds a user to a room, or switches to this device if the user is in it already. Throws when the user may not enter.
 */
export function joinRoom(session: Readonly<Session>, anchor: number, isHiding?: boolean): LiveRoomState {
  const { userId: uid } = session
  const { id: broadcast } = ensureCanEnterRoom(uid, anchor)
  const room = findOrCreateRoomState(anchor)!
  const existing = room.participants.get(uid)
  const lastSeenAt = performance.now()
  if (existing && !isSameDevice(existing.session, session))
    sendEventToParticipantSocket(room, existing, { hear: 'elsewhere' })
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
  const wasVisible = !!existing && !existing.isHidden
  if (wasVisible === isHidden)
    notifyViewerChange(room, uid, isHidden ? ACTION.liveLeft : ACTION.liveEntered)
  return room
}

export function sendRoleAndViewerCount(room: LiveRoomState, uid: number): void {
  const packet: WelcomePacket = { roomId: room.anchor, isManage: isRoomManager(room.anchor, uid), isFollow: findUserFollow(uid, room.anchor) ? 0 : 1, ...summarizeAudience(room) }
  sendLivePacketToUser(uid, ACTION.liveWelcome, room.anchor, packet)
}

/** Handles a message by which a device joins a room, leaves it, or reports that it's still there. */
export function handlePresenceMessage(session: Readonly<Session>, { type, data }: RoomPresenceMessage): void {
  const { userId: uid } = session
  const anchor = Number(data?.roomId)
  const room = findOrCreateRoomState(anchor)
  if (!room || !sessions.get(session.id))
    return
  const participant = room.participants.get(uid)
  const isHere = !!participant && isSameDevice(participant.session, session)
  if (type === ROOM_PRESENCE.left) {
    // A message to leave has no effect for the anchor, who leaves the room by ending the broadcast.
    if (isHere && uid !== anchor)
      leaveRoom(room, uid)
    return
  }
  if (type === ROOM_PRESENCE.heartbeat && isHere) {
    participant.lastSeenAt = performance.now()
    if (uid === anchor)
      room.anchorLastSeenAt = participant.lastSeenAt
    return
  }
  try {
    joinRoom(session, anchor, data.isHiding === undefined ? undefined : String(data.isHiding) === '1')
    if (uid !== anchor)
      sendRoleAndViewerCount(room, uid)
  }
  catch (error) {
    if (!(error instanceof Refusal))
      throw error
  }
}

export function endBroadcastAndPay({ id, uid: anchor }: Readonly<Broadcast>): void {
  const room = findOrCreateRoomState(anchor)
  creditBroadcastEarnings(broadcasts.change(id, { endTime: now() }))
  if (room)
    sendEventToRoomSockets(room, { hear: 'dismissed' })
  deleteRoomState(anchor)
  notifyFollowersOfLiveChange(anchor)
}

/** Returns the summary of the anchor's current or last broadcast; throws when there was none. */
export function summarizeLastBroadcast(anchor: number): AnchorEndData {
  const broadcast = lastBroadcastOf(anchor)
  if (!broadcast)
    throw new Refusal('您还没有开播')
  const { id, startTime, endTime, giveNum } = broadcast
  const viewers = broadcastViewersOf(id)
  const until = endTime || now()
  return {
    startRoomTime: startTime,
    endRoomTime: until,
    gainDiamond: viewers.reduce((sum, { diamonds }) => sum + diamonds, 0),
    increaseFans: fansOf(anchor).filter(({ createtime = 0 }) => createtime >= startTime && createtime <= until).length,
    audienceNum: viewers.length,
    watchFansNum: viewers.filter(({ uid }) => findUserFollow(uid, anchor)).length,
    giveGiftUserNum: viewers.filter(({ diamonds }) => diamonds > 0).length,
    likeNum: giveNum,
  }
}

/**
 * Removes viewers whose devices have stopped sending heartbeats, and ends the broadcasts of anchors whose devices have.
 */
export function handleHeartbeatTimeouts(at = performance.now()): void {
  const isGone = (lastSeenAt: number) => at - lastSeenAt > LIVE_ROOM_TIMEOUT_MS
  for (const room of allRoomStates()) {
    const broadcast = currentBroadcastOf(room.anchor)!
    if (isGone(room.anchorLastSeenAt) && !broadcast.film) {
      endBroadcastAndPay(broadcast)
      continue
    }
    for (const { uid, lastSeenAt } of [...room.participants.values()]) {
      if (uid !== room.anchor && isGone(lastSeenAt))
        leaveRoom(room, uid)
    }
  }
}

const CHECK_INTERVAL_MS = 5000
setInterval(() => handleHeartbeatTimeouts(), CHECK_INTERVAL_MS).unref()
