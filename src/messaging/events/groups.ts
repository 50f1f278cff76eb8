/*
 * Applies group events to the data on this device and decides which of them leave a notice in the
 * chat. `handleGroupEvent` finds the handler by packet name, loads a group that isn't stored yet
 * if the event needs it, and runs the handler. Handlers update the stored data first and then
 * return a notice or nothing. A notice from a handler for own groups is still dropped if it would
 * bring back a chat missing from the list.
 */
import type { GroupRow } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import type { PacketName } from '@/wire/packets'
import { FindUserById } from '@/api/friend'
import { getGroupInfo } from '@/api/group'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { GetCurrentReply, setReplyRmove } from '@/data/chats/conversations'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { updateRecall } from '@/data/messages/messages'
import { applyPossiblyEarlyReceipt, setReadCount } from '@/data/messages/readReceipts'
import * as groups from '@/data/people/groups'
import { deleteGroupChatAfterLeaving } from '@/data/people/leaveGroup'
import { emitAppEvent } from '@/frame/appEvents'
import { reloadGroupAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { MANAGER, MEMBER } from '@/wire/group'
import { ACTION, createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { withTimeoutOrSignOut } from '../queues'
import { convertToGroupNotice } from './groupNotice'
import { fetchGroupOrEndChat } from './loadNewGroups'
import { parseIdsFromContent, parseUsersFromContent } from './packetContent'

/** Handles a group event, whose sender is always the group. May return a notice for the group's chat. */
type GroupEventHandler = (packet: SocketPacket, group: number) => Promise<SocketPacket | void>

const groupChat = (id: number) => ({ type: 'group', id }) as const

/** Marks the notice as read and own if the user caused the event on another device. */
function markOwnEvent(packet: SocketPacket): SocketPacket {
  const me = useUser().user?.id
  return sameId(packet.receiver, me) ? { ...packet, loading: 0, unread: 0, extra: me } : packet
}

async function onAddedToGroup(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  if (!await fetchGroupOrEndChat(group))
    return
  const inviterName = parseMessageTitleJson(packet.title).name
  // The inviter is looked up only if the title has no name, which saves a request. The title is
  // then rebuilt with nothing but the name.
  const name = inviterName ?? (await withTimeoutOrSignOut(FindUserById(packet.extra!))).data?.name
  return convertToGroupNotice({ ...packet, title: JSON.stringify({ name }) })
}

/**
 * The chat itself is kept here, unlike in `deleteGroupChatAfterLeaving`, so a notice can still
 * tell the user why it ended.
 */
async function markGroupEnded(packet: SocketPacket, group: number): Promise<void> {
  await groups.deleteGroup(group)
  await setReplyRmove({ type: 'group', sender: group }, Number(packet.timestamp))
}

async function onRemovedFromGroup(packet: SocketPacket, group: number): Promise<SocketPacket> {
  await markGroupEnded(packet, group)
  await groups.deleteGroupMember(group, [useUser().user!.id])
  return convertToGroupNotice(packet)
}

/**
 * The owner must be read before `markGroupEnded`, which deletes the group that holds this
 * information.
 */
async function onGroupDisbanded(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  // Only the owner can disband a group, so the user did it on another device: delete the chat here, too.
  if (sameId((await groups.findGroup(group))?.uid, useUser().user?.id))
    return deleteGroupChatAfterLeaving(group, undefined, Number(packet.timestamp))
  await markGroupEnded(packet, group)
  return convertToGroupNotice(packet)
}

async function onMemberLeft(packet: SocketPacket, group: number): Promise<SocketPacket | void> {
  // The user left the group on another device: delete the chat here, too.
  if (sameId(packet.content, useUser().user?.id))
    return deleteGroupChatAfterLeaving(group, undefined, Number(packet.timestamp))
  await groups.deleteGroupMember(group, parseIdsFromContent(packet))
  // The content is the id of the member who left. It is copied to `extra` because the text of the
  // notice replaces the content.
  return convertToGroupNotice({ ...packet, extra: packet.content })
}

async function onGroupRenamed(packet: SocketPacket, group: number): Promise<SocketPacket> {
  const name = packet.content ?? ''
  await groups.editGroupName(group, name)
  return convertToGroupNotice(markOwnEvent(packet))
}

async function onGroupNoticeChanged(packet: SocketPacket, group: number): Promise<SocketPacket> {
  const notice = packet.content ?? ''
  await groups.editGroupNotice(group, notice)
  return convertToGroupNotice(markOwnEvent(packet))
}

async function onOwnerChanged(packet: SocketPacket, group: number): Promise<SocketPacket> {
  await groups.editGroupLeader(group, packet.content!)
  return convertToGroupNotice(packet)
}

/**
 * The state is fixed when the handler table is built: 1 for muting, 0 for unmuting. Neither leaves
 * a notice.
 */
const onMuteChanged = (state: 0 | 1): GroupEventHandler => async (_, group) => {
  await groups.setGroupDisabed(group, state)
}

async function onMessageRecalled(packet: SocketPacket, group: number): Promise<void> {
  // A recall concerns one message, so only the first id is used. If no stored message changed,
  // open chats aren't told to update.
  const changed = await updateRecall(parseIdsFromContent(packet)[0], ACTION.groupRecalled, group)
  if (changed.length)
    emitAppEvent('updateMessageList', { ...groupChat(group), changed })
}

async function onMessagesRead(packet: SocketPacket, group: number): Promise<void> {
  const changed = parseIdsFromContent(packet)
  // The chat is told to update even if saving the receipt fails; the error still reaches the
  // caller.
  await applyPossiblyEarlyReceipt(changed, groupChat(group), () => setReadCount(changed, packet.extra!, group))
    .finally(() => emitAppEvent('updateMessageList', { ...groupChat(group), changed }))
}

async function onMembersJoined(packet: SocketPacket, group: number): Promise<SocketPacket> {
  // Read once, so that all members who join in one event get the same time.
  const createtime = serverNow()
  await groups.joinGroupMember(parseUsersFromContent(packet).map(([uid, name]) => ({ groupId: group, uid, name, type: MEMBER, createtime })), group)
  return convertToGroupNotice(packet)
}

async function onMembersRemoved(packet: SocketPacket, group: number): Promise<void> {
  await groups.deleteGroupMember(group, parseIdsFromContent(packet))
}

async function onRobotsChanged(_: SocketPacket, group: number): Promise<void> {
  // Without data, the handler stops and leaves the stored robots alone. A group without a robot
  // list is different: it passes an empty list.
  const { data } = await withTimeoutOrSignOut(getGroupInfo(group, true))
  if (!data)
    return
  await groups.refreshGroupRobot(group, data.robotList ?? [])
}

async function onMemberRenamed({ content, extra }: SocketPacket, group: number): Promise<void> {
  // The content identifies the member, and `extra` is the new alias. A missing alias is stored as
  // an empty string.
  await groups.setMemberAlias(content!, group, String(extra ?? ''))
}

const onRoleChanged = (type: typeof MANAGER | typeof MEMBER): GroupEventHandler => async (packet, group) => {
  for (const [uid, name] of parseUsersFromContent(packet)) {
    // A new manager may not be stored as a member yet. The row is added first, without a type, so
    // that `setMemberType` has something to update. Dismissed managers are not added.
    if (type === MANAGER && !await groups.findMember(uid, group))
      await groups.joinGroupMember([{ groupId: group, uid, name, createtime: Number(packet.timestamp) }], group)
    await groups.setMemberType(uid, group, type)
  }
  return convertToGroupNotice({ ...packet, extra: '' })
}

async function onAvatarChanged(_: SocketPacket, group: number): Promise<void> {
  reloadGroupAvatar(group)
}

type GroupEventHandlers = Partial<Record<PacketName, GroupEventHandler>>

/**
 * These run without checking that the group is stored: `onAddedToGroup` fetches it itself. Their
 * result is also returned directly, so the notice of an invitation appears even if the chat isn't
 * in the list.
 */
const HANDLERS_FOR_ANY_GROUP: GroupEventHandlers = { groupEntered: onAddedToGroup, groupPictureChanged: onAvatarChanged, groupRecalled: onMessageRecalled, groupRead: onMessagesRead }

/** Handlers of events that matter only for groups that the user is a member of */
const HANDLERS_FOR_OWN_GROUPS: GroupEventHandlers = {
  groupLost: onRemovedFromGroup,
  memberLeft: onMemberLeft,
  groupDisbanded: onGroupDisbanded,
  groupRenamed: onGroupRenamed,
  groupAnnounced: onGroupNoticeChanged,
  groupHandedOver: onOwnerChanged,
  groupMuted: onMuteChanged(1),
  groupUnmuted: onMuteChanged(0),
  membersJoined: onMembersJoined,
  membersRemoved: onMembersRemoved,
  robotsChanged: onRobotsChanged,
  memberRenamed: onMemberRenamed,
  managersNamed: onRoleChanged(MANAGER),
  managersDismissed: onRoleChanged(MEMBER),
}

/**
 * The limit is exclusive and applies in both directions: 9,999 ms before or after the group's
 * creation counts, 10,000 ms doesn't. An invalid timestamp becomes NaN, and the comparison is
 * false.
 */
const MAX_CREATION_DELAY_MS = 10_000
/**
 * Whether the event reports a new group's first members. Its notice adds the group to the chat list, even if the group
 * is stored already.
 */
const isGroupCreation = ({ action, timestamp }: SocketPacket, { createtime }: GroupRow) =>
  action === ACTION.membersJoined && Math.abs(Number(timestamp) - createtime) < MAX_CREATION_DELAY_MS
/**
 * Fetching a group that the user has just lost would be pointless, so these events are ignored if
 * it isn't stored.
 */
const endsMembership = createPacketMatcher('groupLost', 'groupDisbanded')

/**
 * Returns the notice to add to the chat, or nothing. The packet must have a definition, and its
 * sender is the group's id.
 */
export async function handleGroupEvent(packet: SocketPacket): Promise<SocketPacket | void> {
  const { name } = packetDefinitionOf(packet)!
  const group = Number(packet.sender)
  const handlerForAnyGroup = HANDLERS_FOR_ANY_GROUP[name]
  if (handlerForAnyGroup)
    return handlerForAnyGroup(packet, group)
  const handler = HANDLERS_FOR_OWN_GROUPS[name]
  if (!handler)
    return
  // Looked up before the handler runs, because the handler may delete the group. The variable
  // stays empty when the group is fetched below, which is how the last check recognises a group
  // new to this device and lets its notice through.
  const existingGroup = await groups.findGroup(group)
  // The user has created or joined this group on another device: load it, unless the event ends the membership.
  if (!existingGroup && (endsMembership(packet) || !await fetchGroupOrEndChat(group)))
    return
  // The handler's changes are kept even if its notice is dropped afterwards.
  const notice = await handler(packet, group)
  // A notice about another member must not bring back a chat that the user has removed from the list.
  if (notice && (!existingGroup || isGroupCreation(packet, existingGroup) || await GetCurrentReply(group, packet.action)))
    return notice
}
