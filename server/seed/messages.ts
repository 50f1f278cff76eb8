import type { Chat, Line } from './chats'
import type { Content } from './contents'
import { REQUEST_PENDING } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { now } from '../clock'
import { nextId } from '../messaging/ids'
import { storePacketForUser } from '../messaging/mailboxes'
import { membersOf, robots } from '../world/groups'
import { messages } from '../world/messages'
import { followsOf } from '../world/officials'
import { friendRequests, nameOf, users } from '../world/people'
import { getChatsToSeed, SMALL_TALK } from './chats'
import { MAIN_USERS } from './people'

const MINUTE = 60_000
const DAY = 24 * 60

const toMessageFields = (content: Content) => typeof content === 'string' ? { format: 0, content } : content

function addMessage({ between, lines }: Chat, [minutesAgo, from, content]: Line): void {
  const timestamp = now() - minutesAgo * MINUTE
  const group = 'group' in between ? between.group : undefined
  const people = 'group' in between ? membersOf(between.group).map(({ uid }) => uid) : between
  const title = group ? JSON.stringify({ name: nameOf(from) }) : ''
  const peerOf = (reader: number) => people.find(uid => uid !== reader)!
  const letter = { ...toMessageFields(content), title, timestamp }
  const { id } = messages.add({ action: group ? ACTION.groupMessage : ACTION.message, sender: from, receiver: group ?? peerOf(from), ...letter })
  // A seeded message counts as read if the reader has written something later, or if it is older than a day.
  const hasRead = (reader: number) => minutesAgo > DAY || lines.some(([ago, by]) => by === reader && ago < minutesAgo)
  for (const reader of people) {
    const own = reader === from
    // On the author's own copy, "read" means that the other user has read the message.
    const isRead = own ? group !== undefined || hasRead(peerOf(reader)) : hasRead(reader)
    storePacketForUser(reader, {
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

/** Creates older chats between those main users who have no recent one, so that each has a full chat list. */
function createOlderChats(chats: Chat[]): Chat[] {
  const talked = new Set(chats.map(({ between }) => String(between)))
  return MAIN_USERS.flatMap((_, at) => MAIN_USERS.slice(at + 1).map((_, later): [number, number] => [at + 1, at + later + 2]))
    .filter(pair => !talked.has(String(pair)))
    .map((between, at): Chat => {
      const minutesAgo = 2 * DAY + at * 197
      const [first, second] = at % 2 ? between : between.toReversed()
      const [word, answer] = SMALL_TALK[at % SMALL_TALK.length]
      return { between, lines: [[minutesAgo, first, word], [minutesAgo - 6, second, answer]] }
    })
}

/** An unanswered friend request to the first user, from a neighbour in a common group */
const FRIEND_REQUEST = { fid: 31, uid: 1, message: '我是三号楼的慧敏，花坛那只橘猫后来到家了吗？', minutesAgo: 66 }

function addFriendRequest({ fid, uid, message, minutesAgo }: typeof FRIEND_REQUEST): void {
  const createtime = now() - minutesAgo * MINUTE
  friendRequests.add({ fid, uid, message, state: REQUEST_PENDING, createtime })
  storePacketForUser(uid, { id: nextId(), action: ACTION.friendAsked, sender: String(fid), receiver: String(uid), content: message, timestamp: createtime })
}

/** Adds messages from a robot, an official account and the system. */
function addNotices(): void {
  const [robot] = robots.all()
  const timestamp = now() - 310 * MINUTE
  const forecast = { format: 0, content: '明天晴，12 到 21 度，山顶风大，记得带外套。', title: JSON.stringify({ name: robot.name }), timestamp }
  const { id } = messages.add({ action: ACTION.robotMessage, sender: robot.id, receiver: robot.groupId, ...forecast })
  for (const { uid } of membersOf(robot.groupId))
    storePacketForUser(uid, { id, action: ACTION.robotMessage, sender: String(robot.groupId), receiver: String(uid), extra: String(robot.id), ...forecast, unread: 0 })

  for (const { id: uid } of users.all().slice(0, MAIN_USERS.length)) {
    storePacketForUser(uid, { id: nextId(), action: ACTION.systemNotice, sender: '0', receiver: String(uid), format: 0, content: '欢迎来到Mivora，愿你和重要的人常联系。', timestamp: now() - 9 * DAY * MINUTE, unread: 0 })
    for (const { serverId } of followsOf(uid).slice(1))
      storePacketForUser(uid, { id: nextId(), action: ACTION.officialMessage, sender: String(serverId), receiver: String(uid), format: 0, content: '本周路线：沿着运河走到老码头，全程五公里，一路都是梧桐。', timestamp: now() - 3 * DAY * MINUTE, unread: 0 })
  }
}

export function seedMessages(): void {
  const recent = getChatsToSeed()
  const datedLines = [...recent, ...createOlderChats(recent)].flatMap(chat => chat.lines.map(line => ({ chat, line })))
  addNotices()
  datedLines.sort((one, other) => other.line[0] - one.line[0]).forEach(({ chat, line }) => addMessage(chat, line))
  addFriendRequest(FRIEND_REQUEST)
}
