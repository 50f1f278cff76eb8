/*
 * Turns a group event into the line of text shown in the group's chat. The packet's action selects
 * a function that returns three parts; these are joined as the new content, and the position of
 * the middle part goes into the JSON title.
 */
import type { MessageTitle, SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { truncateToMaxLength } from '@/common/untrusted'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { ACTION } from '@/wire/packets'
import { actorNameOf, parseUsersFromContent } from './packetContent'

const MAX_NAMES = 3

/** The text of a group notice in three parts; the middle one is highlighted. */
type NoticeParts = [before: string, marked: string, after: string]

function joined(packet: SocketPacket): NoticeParts {
  const people = parseUsersFromContent(packet)
  // If the acting user is among those who joined, nobody invited them, so the notice speaks of
  // joining through a shared link or card.
  if (people.some(([id]) => sameId(id, packet.extra)))
    return ['', actorNameOf(packet), '通过分享加入群聊']
  const names = people.slice(0, MAX_NAMES).map(([, name]) => name).join('、')
  // With five people, the first three names are shown, followed by '...等'; with exactly three,
  // nothing is added.
  return [`${actorNameOf(packet)}邀请`, names, `${people.length > MAX_NAMES ? '...等' : ''}加入群聊`]
}

const formatNames = (packet: SocketPacket) =>
  parseUsersFromContent(packet).map(([id, name]) => sameId(id, packet.receiver) ? '您' : name).join('、')

const NOTICES: Record<string, (packet: SocketPacket) => NoticeParts> = {
  [ACTION.groupEntered]: packet => sameId(packet.receiver, packet.extra) ? ['您已加入群聊', '', ''] : ['', actorNameOf(packet), '邀请您加入群聊'],
  [ACTION.groupLost]: packet => ['', actorNameOf(packet), '将您移出群聊'],
  [ACTION.memberLeft]: packet => ['', actorNameOf(packet), '退出群聊'],
  [ACTION.groupDisbanded]: packet => ['', actorNameOf(packet), '解散了群组'],
  [ACTION.groupRenamed]: packet => [`${actorNameOf(packet)}将群名称修改为`, truncateToMaxLength(packet.content), ''],
  [ACTION.groupAnnounced]: packet => ['群公告\n', truncateToMaxLength(packet.content), ''],
  [ACTION.groupHandedOver]: () => ['群主身份已经转让', '', ''],
  [ACTION.membersJoined]: joined,
  [ACTION.managersNamed]: packet => ['', formatNames(packet), '被设为管理员'],
  [ACTION.managersDismissed]: packet => ['', formatNames(packet), '被移除管理员'],
}

/** Removes line breaks from names, which could fake further notices. */
const toSingleLine = (text: string) => text.replace(/\s+/g, ' ')

/** Creates the notice that a group event leaves in the chat, as plain text with the range to highlight. */
export function convertToGroupNotice(packet: SocketPacket): SocketPacket {
  // The action needs an entry in `NOTICES`, so callers pass only events listed there.
  const parts = NOTICES[packet.action](packet)
  // Announcements keep their line breaks, including the one after the heading.
  const [before, marked, after] = packet.action === ACTION.groupAnnounced ? parts : parts.map(toSingleLine)
  // The range is measured after whitespace is collapsed, because that can shorten the parts. If
  // "Li" renames a group to "Team", the first part has 9 characters and the range is [9, 13], end
  // exclusive.
  const title: MessageTitle = { ...parseMessageTitleJson(packet.title), marked: [before.length, before.length + marked.length] }
  return { ...packet, title: JSON.stringify(title), content: before + marked + after }
}
