import type { House, Person } from './house'
import type { LiveGroupMessage } from '@/wire/roomEngine'
import { liveGradeIndex } from '@/common/account/grades'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { DIRECTION } from '@/wire/live'
import { DANMAKU_MS, FORBIDDEN_S, FORBIDDEN_TO_SPEAK, liveGroupMessage, LONGEST_DANMAKU, LONGEST_LINE, SAYS } from '@/wire/roomEngine'
import { now } from '../clock'
import { nextTime } from '../messaging/ids'
import { Refusal } from '../refusal'
import { boundPartner, memberDays } from '../world/partners'
import { nameOf, users } from '../world/people'
import { isSafe, isSuperUser, manages } from './entrance'
import { tellAll } from './lines'
import { changeSeat, mustLead, mustOutrank } from './seats'

/** A clock that runs a little ahead of the server's loses no danmaku. */
const LENIENCY_MS = 500

/** What stands before a danmaku, and whether somebody may send one at all */
function symbolOf({ anchor }: House, uid: number): number | undefined {
  const isMember = (platform: 'kvt' | 'qv') => memberDays(boundPartner(platform, uid)) > 0
  return uid === anchor ? 1 : manages(anchor, uid) ? 2 : isMember('kvt') ? 3 : isMember('qv') ? 4 : undefined
}

function flies(house: House, { uid }: Person, content: string): number {
  const symbol = symbolOf(house, uid)
  if (!symbol)
    throw new Refusal('只有管理员和Orvane会员才能发弹幕')
  if (content.length > LONGEST_DANMAKU)
    throw new Refusal('弹幕内容不能超过10个字')
  const at = performance.now()
  if (at - (house.danmaku.get(uid) ?? -Infinity) < DANMAKU_MS - LENIENCY_MS)
    throw new Refusal('弹幕只能10秒发一次哦~')
  house.danmaku.set(uid, at)
  return symbol
}

/** Who was forbidden to speak and keeps order by now speaks again. */
function mustBeFree({ anchor, forbidden }: House, uid: number): void {
  if ((forbidden.get(uid) ?? 0) > now() && !isSafe(anchor, uid))
    throw new Refusal(FORBIDDEN_TO_SPEAK)
}

function forbid(house: House, by: number, uid: number, seconds: number): void {
  mustLead(house, by)
  if (isSafe(house.anchor, uid))
    throw new Refusal('暂无权限')
  house.forbidden.set(uid, now() + Math.min(seconds, FORBIDDEN_S) * 1000)
}

/** Closes or opens a microphone: one's own, or that of a guest. */
function turnMicrophone(house: House, by: number, uid: number, isOff: boolean): void {
  if (uid === by)
    return changeSeat(house, uid, { isMuted: isOff })
  mustOutrank(house, by, uid)
  changeSeat(house, uid, { isBanned: isOff })
}

/** What a message asks of the room is done before anybody reads it. */
function obey(house: House, person: Person, message: LiveGroupMessage): Partial<LiveGroupMessage> {
  const { uid } = person
  const { type, content, receiveId = uid, userID, muteTime = FORBIDDEN_S } = message
  switch (type) {
    case SAYS.chat:
      mustBeFree(house, uid)
      return { content: content.slice(0, LONGEST_LINE) }
    case SAYS.danmaku:
      mustBeFree(house, uid)
      return { symbol: flies(house, person, content) }
    case SAYS.microphoneOff:
    case SAYS.microphoneOn:
      turnMicrophone(house, uid, receiveId, type === SAYS.microphoneOff)
      return { receiveId }
    case SAYS.forbid:
      forbid(house, uid, userID ?? 0, muteTime)
      return { userID, muteTime, name: nameOf(userID ?? 0) }
    case SAYS.direction:
      if (uid !== house.anchor)
        throw new Refusal('只有主播可以操作')
      return { content: String(Number(content) === DIRECTION.landscape ? DIRECTION.landscape : DIRECTION.portrait) }
    default:
      throw new Refusal('无法发送该消息')
  }
}

/** Hands a text on to everybody else in the room. Name, grade and rights of its author are the server's own. */
export function sendText(house: House, person: Person, text: string): { number: number, text: string } {
  const message = read(liveGroupMessage, readJson(text))
  if (!message || Number(message.roomId) !== house.anchor || !message.content.trim())
    throw new Refusal('无法发送该消息')
  const { uid } = person
  const grade = users.get(uid)?.imGrade ?? 0
  const stamped: LiveGroupMessage = {
    roomId: String(house.anchor),
    type: message.type,
    content: message.content,
    name: nameOf(uid),
    id: uid,
    isSuper: isSuperUser(uid),
    grade,
    gradeIndex: liveGradeIndex(grade),
    ...obey(house, person, message),
  }
  const sent = { number: nextTime(), text: JSON.stringify(stamped) }
  tellAll(house, { hear: 'text', from: uid, ...sent }, uid)
  return sent
}
