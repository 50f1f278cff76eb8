import type { LiveRoomState, Participant } from './roomState'
import type { LiveGroupMessage } from '@/wire/roomEngine'
import { getLiveGradeBadgeIndex } from '@/common/account/grades'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { SCREEN_DIRECTION } from '@/wire/live'
import { BANNED_FROM_CHAT, CHAT_BAN_S, DANMAKU_INTERVAL_MS, liveGroupMessage, MAX_DANMAKU_LENGTH, MAX_ROOM_MESSAGE_LENGTH, ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { now } from '../clock'
import { nextUniqueTime } from '../messaging/ids'
import { createRateLimiter } from '../rateLimiter'
import { Refusal } from '../refusal'
import { linkedPartnerOf, membershipDaysLeft } from '../world/partners'
import { nameOf, users } from '../world/people'
import { isRoomManager, isRoomStaff, isSuperUser } from './access'
import { sendEventToRoomSockets } from './connections'
import { ensureCanModerateRoom, ensureCanModerateUser, updateSeatMicrophone } from './seats'

/** More than anybody types in a minute. Otherwise one viewer could make a room's chat unreadable for all others. */
const limitChat = createRateLimiter(100, 60_000)

/** Accepts the next danmaku slightly early, in case the phone's clock runs faster than the server's. */
const CLOCK_TOLERANCE_MS = 500

/**
 * Returns the badge in front of a user's danmaku: anchor, manager of the room, or paying member of the sister or
 * partner platform. Returns undefined for other users, who may not send danmaku.
 */
function danmakuSymbolOf({ anchor }: LiveRoomState, uid: number): number | undefined {
  const isMember = (platform: 'kvt' | 'qv') => membershipDaysLeft(linkedPartnerOf(platform, uid)) > 0
  return uid === anchor ? 1 : isRoomManager(anchor, uid) ? 2 : isMember('kvt') ? 3 : isMember('qv') ? 4 : undefined
}

function checkDanmaku(room: LiveRoomState, { uid }: Participant, content: string): number {
  const symbol = danmakuSymbolOf(room, uid)
  if (!symbol)
    throw new Refusal('只有管理员和Orvane会员才能发弹幕')
  if (content.length > MAX_DANMAKU_LENGTH)
    throw new Refusal('弹幕内容不能超过10个字')
  const at = performance.now()
  if (at - (room.lastDanmakuAt.get(uid) ?? -Infinity) < DANMAKU_INTERVAL_MS - CLOCK_TOLERANCE_MS)
    throw new Refusal('弹幕只能10秒发一次哦~')
  room.lastDanmakuAt.set(uid, at)
  return symbol
}

/**
 * Throws when the user's chat is disabled. The anchor, managers and super users may always chat, even if their chat was
 * disabled before they got that role.
 */
function ensureMayChat({ anchor, chatDisabledUntil }: LiveRoomState, uid: number): void {
  if ((chatDisabledUntil.get(uid) ?? 0) > now() && !isRoomStaff(anchor, uid))
    throw new Refusal(BANNED_FROM_CHAT)
}

function disableChatFor(room: LiveRoomState, by: number, uid: number, seconds: number): void {
  ensureCanModerateRoom(room, by)
  if (isRoomStaff(room.anchor, uid))
    throw new Refusal('暂无权限')
  room.chatDisabledUntil.set(uid, now() + Math.min(seconds, CHAT_BAN_S) * 1000)
}

/**
 * Mutes or unmutes the user's own microphone. For somebody else's, a moderator can only block it and lift that block; a
 * mute chosen by the user stays.
 */
function setMicrophone(room: LiveRoomState, by: number, uid: number, isOff: boolean): void {
  if (uid === by)
    return updateSeatMicrophone(room, uid, { isMuted: isOff })
  ensureCanModerateUser(room, by, uid)
  updateSeatMicrophone(room, uid, { isBanned: isOff })
}

/**
 * Checks a message and carries out the command in it, such as muting a user. Returns the fields that the server sets
 * itself. Throws when the user may not send it.
 */
function applyMessage(room: LiveRoomState, person: Participant, message: LiveGroupMessage): Partial<LiveGroupMessage> {
  const { uid } = person
  const { type, content, receiveId = uid, userID, muteTime = CHAT_BAN_S } = message
  switch (type) {
    case ROOM_MESSAGE_TYPE.chat:
      ensureMayChat(room, uid)
      limitChat(uid)
      return { content: content.slice(0, MAX_ROOM_MESSAGE_LENGTH) }
    case ROOM_MESSAGE_TYPE.danmaku:
      ensureMayChat(room, uid)
      return { symbol: checkDanmaku(room, person, content) }
    case ROOM_MESSAGE_TYPE.microphoneOff:
    case ROOM_MESSAGE_TYPE.microphoneOn:
      setMicrophone(room, uid, receiveId, type === ROOM_MESSAGE_TYPE.microphoneOff)
      return { receiveId }
    case ROOM_MESSAGE_TYPE.forbid:
      disableChatFor(room, uid, userID ?? 0, muteTime)
      return { userID, muteTime, name: nameOf(userID ?? 0) }
    case ROOM_MESSAGE_TYPE.direction:
      if (uid !== room.anchor)
        throw new Refusal('只有主播可以操作')
      return { content: String(Number(content) === SCREEN_DIRECTION.landscape ? SCREEN_DIRECTION.landscape : SCREEN_DIRECTION.portrait) }
    default:
      throw new Refusal('无法发送该消息')
  }
}

/**
 * Handles a message from a participant: checks it, carries out a command such as muting, and sends it to everybody else
 * in the room. Name, grade and role of its author come from the server, so that they can't be forged.
 */
export function handleRoomMessage(room: LiveRoomState, person: Participant, text: string): { number: number, text: string } {
  const message = tryParseWithSchema(liveGroupMessage, tryParseJson(text))
  if (!message || Number(message.roomId) !== room.anchor || !message.content.trim())
    throw new Refusal('无法发送该消息')
  const { uid } = person
  const grade = users.get(uid)?.imGrade ?? 0
  const stamped: LiveGroupMessage = {
    roomId: String(room.anchor),
    type: message.type,
    content: message.content,
    name: nameOf(uid),
    id: uid,
    isSuper: isSuperUser(uid),
    grade,
    gradeIndex: getLiveGradeBadgeIndex(grade),
    ...applyMessage(room, person, message),
  }
  const sent = { number: nextUniqueTime(), text: JSON.stringify(stamped) }
  sendEventToRoomSockets(room, { hear: 'text', from: uid, ...sent }, uid)
  return sent
}
