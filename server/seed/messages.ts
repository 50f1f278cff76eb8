import { nextId } from '../messaging/ids'
import { keep } from '../messaging/queues'
import { membersOf } from '../world/groups'
import { messages } from '../world/messages'
import { requests, users, WAITING } from '../world/people'

const MINUTE = 60_000

type Line = [minutesAgo: number, from: number, text: string]

interface Chat {
  /** Two people, or a group */
  between: [number, number] | { group: number }
  lines: Line[]
}

const CHATS: Chat[] = [
  { between: [1, 2], lines: [
    [1502, 2, '周六去爬山吗？天气预报说是晴天'],
    [1498, 1, '去！几点出发'],
    [1497, 2, '七点西门地铁站，早点上山人少'],
    [1490, 1, '好，我带点水果和面包'],
    [1489, 2, '那我负责咖啡'],
    [1470, 1, '👍'],
    [62, 2, '对了，上次说的那家书店，周日一起去看看？'],
    [41, 2, '他们下午有个小型分享会，讲城市里的树'],
    [12, 2, '我先把票订上，你想好告诉我就行'],
  ] },
  { between: [1, 4], lines: [[180, 4, '原型我改好了，你有空帮我看一眼']] },
  { between: [1, 6], lines: [[320, 6, '头像画好啦，明天发你']] },
  { between: [1, 8], lines: [[2900, 8, '猫粮到了，谢谢你的推荐！'], [2890, 1, '哈哈，它喜欢就好']] },
  { between: [2, 3], lines: [[95, 3, '下周的评审改到周三下午']] },
  { between: [2, 5], lines: [[700, 5, '今天十公里，打卡']] },
  { between: { group: 1 }, lines: [
    [300, 2, '明早七点集合，记得穿防滑的鞋'],
    [290, 5, '收到，我带登山杖'],
    [25, 10, '有人要拼车吗？我这边还有两个位置'],
  ] },
  { between: { group: 2 }, lines: [[400, 4, '新版聊天页的反馈整理好了'], [130, 3, '今天下午四点过一下排期']] },
  { between: { group: 3 }, lines: [
    [1300, 20, '三号楼电梯今天检修，大家走二号楼连廊'],
    [75, 31, '谁家的橘猫跑到花坛了？'],
    [70, 8, '是我家的！马上来'],
  ] },
]

function say({ between, lines }: Chat, [minutesAgo, from, content]: Line): void {
  const timestamp = Date.now() - minutesAgo * MINUTE
  const group = 'group' in between ? between.group : undefined
  const people = 'group' in between ? membersOf(between.group).map(({ uid }) => uid) : between
  const title = group ? JSON.stringify({ name: users.get(from)!.name }) : ''
  const peerOf = (reader: number) => people.find(uid => uid !== reader)!
  const { id } = messages.add({ action: group ? '3' : '0', sender: from, receiver: group ?? peerOf(from), format: 0, content, title, timestamp })
  for (const reader of people) {
    const own = reader === from
    // Who has answered later has read what stood before.
    const answered = lines.some(([ago, by]) => by === reader && ago < minutesAgo)
    keep(reader, {
      id,
      action: group ? (own ? '320' : '3') : (own ? '109' : '0'),
      sender: String(group ?? from),
      receiver: String(reader),
      extra: group ? String(from) : own ? String(peerOf(from)) : '',
      title,
      content,
      format: 0,
      timestamp,
      ...(own || answered) && { unread: 0 },
    })
  }
}

/** A neighbour whom the first user knows from a group only */
const ASKS = { fid: 31, uid: 1, message: '我是三号楼的慧敏，花坛那只橘猫后来到家了吗？', minutesAgo: 66 }

function askToBeFriends({ fid, uid, message, minutesAgo }: typeof ASKS): void {
  const createtime = Date.now() - minutesAgo * MINUTE
  requests.add({ fid, uid, message, state: WAITING, createtime })
  keep(uid, { id: nextId(), action: '105', sender: String(fid), receiver: String(uid), content: message, timestamp: createtime })
}

/** Something to read at the first sign-in, in the order in which it was written */
export function seedMessages(): void {
  const said = CHATS.flatMap(chat => chat.lines.map(line => ({ chat, line })))
  said.sort((one, other) => other.line[0] - one.line[0]).forEach(({ chat, line }) => say(chat, line))
  askToBeFriends(ASKS)
}
