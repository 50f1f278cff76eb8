import type { Chat, Line } from './chats'
import type { Content } from './contents'
import { WAITING } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { nextId } from '../messaging/ids'
import { keep } from '../messaging/queues'
import { membersOf, robots } from '../world/groups'
import { messages } from '../world/messages'
import { followsOf } from '../world/officials'
import { nameOf, requests, users } from '../world/people'
import { lately, SMALL_TALK } from './chats'
import { FOUNDERS } from './people'

const MINUTE = 60_000
const DAY = 24 * 60

const written = (content: Content) => typeof content === 'string' ? { format: 0, content } : content

function say({ between, lines }: Chat, [minutesAgo, from, content]: Line): void {
  const timestamp = now() - minutesAgo * MINUTE
  const group = 'group' in between ? between.group : undefined
  const people = 'group' in between ? membersOf(between.group).map(({ uid }) => uid) : between
  const title = group ? JSON.stringify({ name: nameOf(from) }) : ''
  const peerOf = (reader: number) => people.find(uid => uid !== reader)!
  const letter = { ...written(content), title, timestamp }
  const { id } = messages.add({ action: group ? ACTION.groupMessage : ACTION.message, sender: from, receiver: group ?? peerOf(from), ...letter })
  // Who has answered later has read what stood before; what is older than a day everybody has.
  const hasRead = (reader: number) => minutesAgo > DAY || lines.some(([ago, by]) => by === reader && ago < minutesAgo)
  for (const reader of people) {
    const own = reader === from
    // At the author's it tells whether the other one has.
    const isRead = own ? group !== undefined || hasRead(peerOf(reader)) : hasRead(reader)
    keep(reader, {
      id,
      action: group ? (own ? ACTION.ownGroupMessage : ACTION.groupMessage) : (own ? ACTION.ownMessage : ACTION.message),
      sender: String(group ?? from),
      receiver: String(reader),
      extra: group ? String(from) : own ? String(peerOf(from)) : '',
      ...letter,
      ...isRead && { unread: 0 },
    })
  }
}

/** Every two founders know each other, so each of them finds a full list. */
function earlier(known: Chat[]): Chat[] {
  const talked = new Set(known.map(({ between }) => String(between)))
  return FOUNDERS.flatMap((_, at) => FOUNDERS.slice(at + 1).map((_, later): [number, number] => [at + 1, at + later + 2]))
    .filter(pair => !talked.has(String(pair)))
    .map((between, at): Chat => {
      const minutesAgo = 2 * DAY + at * 197
      const [first, second] = at % 2 ? between : between.toReversed()
      const [word, answer] = SMALL_TALK[at % SMALL_TALK.length]
      return { between, lines: [[minutesAgo, first, word], [minutesAgo - 6, second, answer]] }
    })
}

/** A neighbour whom the first user knows from a group only */
const ASKS = { fid: 31, uid: 1, message: '我是三号楼的慧敏，花坛那只橘猫后来到家了吗？', minutesAgo: 66 }

function askToBeFriends({ fid, uid, message, minutesAgo }: typeof ASKS): void {
  const createtime = now() - minutesAgo * MINUTE
  requests.add({ fid, uid, message, state: WAITING, createtime })
  keep(uid, { id: nextId(), action: ACTION.friendAsked, sender: String(fid), receiver: String(uid), content: message, timestamp: createtime })
}

/** What comes from nobody in particular: a robot, a followed account, the system */
function notify(): void {
  const [robot] = robots.all()
  const timestamp = now() - 310 * MINUTE
  const forecast = { format: 0, content: '明天晴，12 到 21 度，山顶风大，记得带外套。', title: JSON.stringify({ name: robot.name }), timestamp }
  const { id } = messages.add({ action: ACTION.robotMessage, sender: robot.id, receiver: robot.groupId, ...forecast })
  for (const { uid } of membersOf(robot.groupId))
    keep(uid, { id, action: ACTION.robotMessage, sender: String(robot.groupId), receiver: String(uid), extra: String(robot.id), ...forecast, unread: 0 })

  for (const { id: uid } of users.all().slice(0, FOUNDERS.length)) {
    keep(uid, { id: nextId(), action: ACTION.systemNotice, sender: '0', receiver: String(uid), format: 0, content: '欢迎来到Mivora，愿你和重要的人常联系。', timestamp: now() - 9 * DAY * MINUTE, unread: 0 })
    for (const { serverId } of followsOf(uid).slice(1))
      keep(uid, { id: nextId(), action: ACTION.officialMessage, sender: String(serverId), receiver: String(uid), format: 0, content: '本周路线：沿着运河走到老码头，全程五公里，一路都是梧桐。', timestamp: now() - 3 * DAY * MINUTE, unread: 0 })
  }
}

/** Something to read at the first sign-in, in the order in which it was written */
export function seedMessages(): void {
  const recent = lately()
  const said = [...recent, ...earlier(recent)].flatMap(chat => chat.lines.map(line => ({ chat, line })))
  notify()
  said.sort((one, other) => other.line[0] - one.line[0]).forEach(({ chat, line }) => say(chat, line))
  askToBeFriends(ASKS)
}
