import type { MessageTitle, SocketPacket } from '@/wire/packet'
import { beginningOf } from '@/common/foreign'
import { sameId } from '@/common/ids'
import { readTitle } from '@/data/content/messageTitle'
import { ACTION } from '@/wire/packets'
import { actorIn, peopleIn } from './packet'

const MOST_NAMES = 3

/** What a line says: the middle, a name or what was changed to, stands out. */
type Line = [before: string, marked: string, after: string]

function joined(packet: SocketPacket): Line {
  const people = peopleIn(packet)
  if (people.some(([id]) => sameId(id, packet.extra)))
    return ['', actorIn(packet), '通过分享加入群聊']
  const names = people.slice(0, MOST_NAMES).map(([, name]) => name).join('、')
  return [`${actorIn(packet)}邀请`, names, `${people.length > MOST_NAMES ? '...等' : ''}加入群聊`]
}

const named = (packet: SocketPacket) =>
  peopleIn(packet).map(([id, name]) => sameId(id, packet.receiver) ? '您' : name).join('、')

const LINES: Record<string, (packet: SocketPacket) => Line> = {
  [ACTION.groupEntered]: packet => sameId(packet.receiver, packet.extra) ? ['您已加入群聊', '', ''] : ['', actorIn(packet), '邀请您加入群聊'],
  [ACTION.groupLost]: packet => ['', actorIn(packet), '将您移出群聊'],
  [ACTION.memberLeft]: packet => ['', actorIn(packet), '退出群聊'],
  [ACTION.groupDisbanded]: packet => ['', actorIn(packet), '解散了群组'],
  [ACTION.groupRenamed]: packet => [`${actorIn(packet)}将群名称修改为`, beginningOf(packet.content), ''],
  [ACTION.groupAnnounced]: packet => ['群公告\n', beginningOf(packet.content), ''],
  [ACTION.groupHandedOver]: () => ['群主身份已经转让', '', ''],
  [ACTION.membersJoined]: joined,
  [ACTION.managersNamed]: packet => ['', named(packet), '被设为管理员'],
  [ACTION.managersDismissed]: packet => ['', named(packet), '被移除管理员'],
}

/** A name with line breaks would read like several notices. */
const inOneLine = (text: string) => text.replace(/\s+/g, ' ')

/** The event as the group's chat tells it: plain text, for names are other people's words, and beside it where they stand. */
export function groupLine(packet: SocketPacket): SocketPacket {
  const line = LINES[packet.action](packet)
  const [before, marked, after] = packet.action === ACTION.groupAnnounced ? line : line.map(inOneLine)
  const title: MessageTitle = { ...readTitle(packet.title), marked: [before.length, before.length + marked.length] }
  return { ...packet, title: JSON.stringify(title), content: before + marked + after }
}
