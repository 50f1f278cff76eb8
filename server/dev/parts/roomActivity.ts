import type { Routes } from '../../kernel'
import process from 'node:process'
import { getLiveGradeBadgeIndex } from '@/common/account/grades'
import { ACTION } from '@/wire/packets'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { isSuperUser } from '../../live/access'
import { sendLivePacketToRoom } from '../../live/audience'
import { sendEventToRoomSockets } from '../../live/connections'
import { allRoomStates } from '../../live/roomState'
import { nextUniqueTime } from '../../messaging/ids'
import { broadcasts, currentBroadcastOf } from '../../world/live'
import { nameOf, users } from '../../world/people'

const WORDS = ['好舒服的画面', '主播晚上好', '第一次来，关注了', '这是哪里呀？', '听着听着就困了', '收藏了，明天再来', '哈哈哈哈', '今天也辛苦啦', '风好大', '求歌名！']
const INTERVAL_MS = 6000

let turn = 0

/** Adds a sample message and likes to each live room that plays a recorded video and has viewers. */
function addRoomActivity(): void {
  turn++
  for (const room of allRoomStates()) {
    const broadcast = currentBroadcastOf(room.anchor)
    if (!broadcast?.film || !room.participants.size)
      continue
    const uid = [3, 5, 7, 8, 9, 10][(turn + room.anchor) % 6]
    const grade = users.get(uid)?.imGrade ?? 0
    const content = WORDS[(turn * 3 + room.anchor) % WORDS.length]
    const text = JSON.stringify({ roomId: String(room.anchor), type: ROOM_MESSAGE_TYPE.chat, content, name: nameOf(uid), id: uid, isSuper: isSuperUser(uid), grade, gradeIndex: getLiveGradeBadgeIndex(grade) })
    sendEventToRoomSockets(room, { hear: 'text', from: uid, number: nextUniqueTime(), text })
    const { giveNum } = broadcasts.change(broadcast.id, { giveNum: broadcast.giveNum + turn % 4 })
    sendLivePacketToRoom(room, ACTION.liveLikes, room.anchor, { roomId: room.anchor, giveNum })
  }
}

/**
 * Adds sample activity to live rooms every few seconds if the environment variable `LIVE` is set. Without it there is
 * none, because tests count the messages in a room.
 */
export function startRoomActivityIfEnabled(_: Routes) {
  if (process.env.LIVE)
    setInterval(addRoomActivity, INTERVAL_MS).unref()
}
