/*
 * Writes the first conversations, private ones and some in groups. seedMessages gathers the lines
 * of all three lists and hands them to `say` from the oldest to the newest. For each line, `say`
 * stores one message and then queues a copy for the phone of every reader, the sender included.
 */
import { keep } from '../messaging/queues'
import { membersOf } from './groups'
import { messages } from './messages'
import { users } from './people'

const MINUTE = 60_000
const OWN_ELSEWHERE = { 0: '109', 3: '320' }

type Line = [minutesAgo: number, from: number, text: string]

function say(action: '0' | '3', to: number, [minutesAgo, from, text]: Line): void {
  const timestamp = Date.now() - minutesAgo * MINUTE
  const title = action === '3' ? JSON.stringify({ name: users.get(from)!.name }) : ''
  const { id } = messages.add({ action, sender: from, receiver: to, format: 0, content: text, title, timestamp })
  const readers = action === '3' ? membersOf(to).map(member => member.uid) : [from, to]
  for (const reader of readers) {
    // Senders get their own message under the action from OWN_ELSEWHERE. In a group, the copy
    // names the group as sender and carries the writer's id in `extra`. In a private chat, `extra`
    // holds the other person's id, but only on the sender's own copy.
    const own = reader === from
    keep({ userId: reader, kind: 'phone' }, {
      id,
      action: own ? OWN_ELSEWHERE[action] : action,
      sender: String(action === '3' ? to : from),
      receiver: String(reader),
      extra: action === '3' ? String(from) : own ? String(to) : '',
      title,
      content: text,
      format: 0,
      timestamp,
    })
  }
}

/**
 * These lines name only the sender; the receiver is the other one of users 1 and 2.
 */
const BETWEEN_TWO: Line[] = [
  [1502, 2, '周六去爬山吗？天气预报说是晴天'],
  [1498, 1, '去！几点出发'],
  [1497, 2, '七点西门地铁站，早点上山人少'],
  [1490, 1, '好，我带点水果和面包'],
  [1489, 2, '那我负责咖啡'],
  [62, 2, '对了，上次说的那家书店，周日一起去看看？'],
  [41, 2, '他们下午有个小型分享会，讲城市里的树'],
  [12, 2, '我先把票订上，你想好告诉我就行'],
]

const FROM_FRIENDS: [to: number, Line][] = [
  [1, [180, 4, '原型我改好了，你有空帮我看一眼']],
  [1, [320, 6, '头像画好啦，明天发你']],
  [1, [2900, 8, '猫粮到了，谢谢你的推荐！']],
  [2, [95, 3, '下周的评审改到周三下午']],
  [2, [700, 5, '今天十公里，打卡']],
]

const IN_GROUPS: [group: number, Line][] = [
  [1, [300, 2, '明早七点集合，记得穿防滑的鞋']],
  [1, [290, 5, '收到，我带登山杖']],
  [1, [25, 10, '有人要拼车吗？我这边还有两个位置']],
  [2, [400, 4, '新版聊天页的反馈整理好了']],
  [2, [130, 3, '今天下午四点过一下排期']],
  [3, [1300, 20, '三号楼电梯今天检修，大家走二号楼连廊']],
  [3, [75, 31, '谁家的橘猫跑到花坛了？']],
  [3, [70, 8, '是我家的！马上来']],
]

/** Something to read at the first sign-in */
export function seedMessages(): void {
  const lines: Parameters<typeof say>[] = [
    ...BETWEEN_TWO.map((line): Parameters<typeof say> => ['0', line[1] === 1 ? 2 : 1, line]),
    ...FROM_FRIENDS.map(([to, line]): Parameters<typeof say> => ['0', to, line]),
    ...IN_GROUPS.map(([group, line]): Parameters<typeof say> => ['3', group, line]),
  ]
  // Compares the minutes ago, largest first, so the line from 2900 minutes ago is stored first and
  // the one from 12 minutes ago last.
  lines.sort(([,, [one]], [,, [other]]) => other - one).forEach(line => say(...line))
}
