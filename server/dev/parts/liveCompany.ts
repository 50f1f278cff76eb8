/*
 * Simulates viewers in rooms that play a film. A timer runs one pass over the houses, and each
 * suitable room gets a chat line sent to its audience, then a raised like count that is stored and
 * announced. The choices derive from a shared turn counter and the anchor's id, so they vary
 * without randomness.
 */
import type { Routes } from '../../kernel'
import process from 'node:process'
import { liveGradeIndex } from '@/common/account/grades'
import { ACTION } from '@/wire/packets'
import { SAYS } from '@/wire/roomEngine'
import { mentionAll } from '../../live/audience'
import { isSuperUser } from '../../live/entrance'
import { allHouses } from '../../live/house'
import { tellAll } from '../../live/lines'
import { nextTime } from '../../messaging/ids'
import { broadcasts, roomOf } from '../../world/live'
import { nameOf, users } from '../../world/people'

const WORDS = ['好舒服的画面', '主播晚上好', '第一次来，关注了', '这是哪里呀？', '听着听着就困了', '收藏了，明天再来', '哈哈哈哈', '今天也辛苦啦', '风好大', '求歌名！']
const EVERY_MS = 6000

let turn = 0

/** In the rooms that the server plays somebody talks and likes, as long as anybody watches. */
function keepCompany(): void {
  turn++
  for (const house of allHouses()) {
    const room = roomOf(house.anchor)
    if (!room?.film || !house.people.size)
      continue
    // On turn 1 with anchor 4, (1 + 4) % 6 = 5 picks user 10, and the line below picks (3 + 4) %
    // 10 = 7, the eighth entry of `WORDS`.
    const uid = [3, 5, 7, 8, 9, 10][(turn + house.anchor) % 6]
    const grade = users.get(uid)?.imGrade ?? 0
    const content = WORDS[(turn * 3 + house.anchor) % WORDS.length]
    const text = JSON.stringify({ roomId: String(house.anchor), type: SAYS.chat, content, name: nameOf(uid), id: uid, isSuper: isSuperUser(uid), grade, gradeIndex: liveGradeIndex(grade) })
    tellAll(house, { hear: 'text', from: uid, number: nextTime(), text })
    // Adds 0 to 3 likes depending on the turn, so four turns in a row add 6.
    const { giveNum } = broadcasts.change(room.id, { giveNum: room.giveNum + turn % 4 })
    mentionAll(house, ACTION.liveLikes, house.anchor, { roomId: house.anchor, giveNum })
  }
}

/** Only for people who try the app out: tests count what is said. */
export function liveCompany(_: Routes) {
  // Any non-empty value switches this on, even '0'. `unref` keeps the timer from holding the
  // process open.
  if (process.env.LIVE)
    setInterval(keepCompany, EVERY_MS).unref()
}
