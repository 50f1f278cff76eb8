import type { GroupRow } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import type { PacketName } from '@/wire/packets'
import { FindUserById } from '@/api/friend'
import { getGroupInfo } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { GetCurrentReply, setReplyRmove } from '@/data/chats/conversations'
import { readTitle } from '@/data/content/messageTitle'
import { updateRecall } from '@/data/messages/messages'
import { countReceipt, setReadCount } from '@/data/messages/readReceipts'
import { forgetGroup } from '@/data/people/forgetGroup'
import * as groups from '@/data/people/groups'
import { raise } from '@/frame/news'
import { renewGroupAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { MANAGER, MEMBER } from '@/wire/group'
import { ACTION, kindOf, packetIs } from '@/wire/packets'
import { answerTo } from '../lane'
import { groupLine } from './groupLine'
import { meetGroup } from './meetGroups'
import { idsIn, peopleIn } from './packet'

/** In every event of a group the sender is the group. An event may leave a line in its chat. */
type GroupEvent = (packet: SocketPacket, group: number) => Promise<SocketPacket | void>

const chatOf = (id: number) => ({ type: 'group', id }) as const

/** What the user did on another device stands there read and as the user's own. */
function ownIfSo(packet: SocketPacket): SocketPacket {
  const me = useUser().user?.id
  return sameId(packet.receiver, me) ? { ...packet, loading: 0, unread: 0, extra: me } : packet
}

async function takenIn(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  if (!await meetGroup(group))
    return
  const named = readTitle(packet.title).name
  const name = named ?? (await answerTo(FindUserById(packet.extra!))).data?.name
  return groupLine({ ...packet, title: JSON.stringify({ name }) })
}

async function lost(packet: SocketPacket, group: number): Promise<void> {
  await groups.deleteGroup(group)
  await setReplyRmove({ type: 'group', sender: group }, Number(packet.timestamp))
}

async function removed(packet: SocketPacket, group: number): Promise<SocketPacket> {
  await lost(packet, group)
  await groups.deleteGroupMember(group, [useUser().user!.id])
  return groupLine(packet)
}

async function dismissed(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  // Only its owner ends a group: the user has done so on another device.
  if (sameId((await groups.findGroup(group))?.uid, useUser().user?.id))
    return forgetGroup(group, undefined, Number(packet.timestamp))
  await lost(packet, group)
  return groupLine(packet)
}

async function quit(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  // The user has left on another device.
  if (sameId(packet.content, useUser().user?.id))
    return forgetGroup(group, undefined, Number(packet.timestamp))
  await groups.deleteGroupMember(group, idsIn(packet))
  return groupLine({ ...packet, extra: packet.content })
}

async function renamed(packet: SocketPacket, group: number): Promise<SocketPacket> {
  const name = packet.content ?? ''
  await groups.editGroupName(group, name)
  return groupLine(ownIfSo(packet))
}

async function noticed(packet: SocketPacket, group: number): Promise<SocketPacket> {
  const notice = packet.content ?? ''
  await groups.editGroupNotice(group, notice)
  return groupLine(ownIfSo(packet))
}

async function handedOver(packet: SocketPacket, group: number): Promise<SocketPacket> {
  await groups.editGroupLeader(group, packet.content!)
  return groupLine(packet)
}

const muted = (state: 0 | 1): GroupEvent => async (_, group) => {
  await groups.setGroupDisabed(group, state)
}

async function recalled(packet: SocketPacket, group: number): Promise<void> {
  const changed = await updateRecall(idsIn(packet)[0], ACTION.groupRecalled, group)
  if (changed.length)
    raise('updateMessageList', { ...chatOf(group), changed })
}

async function read(packet: SocketPacket, group: number): Promise<void> {
  const changed = idsIn(packet)
  await countReceipt(changed, chatOf(group), () => setReadCount(changed, packet.extra!, group))
    .finally(() => raise('updateMessageList', { ...chatOf(group), changed }))
}

async function joined(packet: SocketPacket, group: number): Promise<SocketPacket> {
  const createtime = serverNow()
  await groups.joinGroupMember(peopleIn(packet).map(([uid, name]) => ({ groupId: group, uid, name, type: MEMBER, createtime })), group)
  return groupLine(packet)
}

async function othersRemoved(packet: SocketPacket, group: number): Promise<void> {
  await groups.deleteGroupMember(group, idsIn(packet))
}

async function robotsChanged(_: SocketPacket, group: number): Promise<void> {
  const { data } = await answerTo(getGroupInfo(group, true))
  if (!data)
    return
  await groups.refreshGroupRobot(group, data.robotList ?? [])
}

async function nicknamed({ content, extra }: SocketPacket, group: number): Promise<void> {
  await groups.setMemberAlias(content!, group, String(extra ?? ''))
}

const ranked = (type: typeof MANAGER | typeof MEMBER): GroupEvent => async (packet, group) => {
  for (const [uid, name] of peopleIn(packet)) {
    if (type === MANAGER && !await groups.findMember(uid, group))
      await groups.joinGroupMember([{ groupId: group, uid, name, createtime: Number(packet.timestamp) }], group)
    await groups.setMemberType(uid, group, type)
  }
  return groupLine({ ...packet, extra: '' })
}

async function changedPicture(_: SocketPacket, group: number): Promise<void> {
  renewGroupAvatar(group)
}

type Events = Partial<Record<PacketName, GroupEvent>>

const OF_ANY_GROUP: Events = { groupEntered: takenIn, groupPictureChanged: changedPicture, groupRecalled: recalled, groupRead: read }

/** These concern only groups that the user is in. */
const OF_KNOWN_GROUPS: Events = {
  groupLost: removed,
  memberLeft: quit,
  groupDisbanded: dismissed,
  groupRenamed: renamed,
  groupAnnounced: noticed,
  groupHandedOver: handedOver,
  groupMuted: muted(1),
  groupUnmuted: muted(0),
  membersJoined: joined,
  membersRemoved: othersRemoved,
  robotsChanged,
  memberRenamed: nicknamed,
  managersNamed: ranked(MANAGER),
  managersDismissed: ranked(MEMBER),
}

const AT_ONCE_MS = 10_000
/** Those with whom a group was made. This device may have heard of it by another way first. */
const isBeginning = ({ action, timestamp }: SocketPacket, { createtime }: GroupRow) =>
  action === ACTION.membersJoined && Math.abs(Number(timestamp) - createtime) < AT_ONCE_MS
const isEnd = packetIs('groupLost', 'groupDisbanded')

export async function handleGroupEvent(packet: SocketPacket): Promise<SocketPacket | void> {
  const { name } = kindOf(packet)!
  const group = Number(packet.sender)
  const always = OF_ANY_GROUP[name]
  if (always)
    return always(packet, group)
  const event = OF_KNOWN_GROUPS[name]
  if (!event)
    return
  const known = await groups.findGroup(group)
  // Another device of the user has made it. Where it ends before it was known, nothing is lost.
  if (!known && (isEnd(packet) || !await meetGroup(group)))
    return
  const line = await event(packet, group)
  // A chat that the user has taken off the list doesn't return, nor count, because somebody else joined the group.
  if (line && (!known || isBeginning(packet, known) || await GetCurrentReply(group, packet.action)))
    return line
}
