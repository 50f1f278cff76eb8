/*
 * Routes a server event to the code that applies it. Group events all go to one handler; the
 * others are looked up by name in a table. Some names share a handler, such as the four moment
 * events, and that handler then tells them apart by the packet's action.
 */
import type { SocketPacket } from '@/wire/packet'
import type { PacketName } from '@/wire/packets'
import { packetDefinitionOf } from '@/wire/packets'
import { onBlockedByUser, onUnblockedByUser } from './blocks'
import * as friends from './friends'
import { handleGroupEvent } from './groups'
import * as moments from './moments'
import * as officials from './officials'
import * as organisation from './organisation'

type Handler = (packet: SocketPacket) => Promise<SocketPacket | void> | void

const HANDLERS: Partial<Record<PacketName, Handler>> = {
  read: friends.onMessagesRead,
  recalled: friends.onMessageRecalled,
  pictureChanged: friends.onAvatarChanged,
  nameChanged: friends.onNameOrMottoChanged,
  mottoChanged: friends.onNameOrMottoChanged,
  friendAsked: friends.onFriendRequest,
  friendAccepted: friends.onFriendAccepted,
  unfriended: friends.onUnfriended,
  blocked: onBlockedByUser,
  unblocked: onUnblockedByUser,
  officialMessage: officials.returnMessageIfFollowed,
  officialChanged: officials.onOfficialAccountChanged,
  officialMenuChanged: officials.onOfficialAccountChanged,
  organisationChanged: organisation.onOrganisationChanged,
  momentPosted: moments.onMomentEvent,
  momentDeleted: moments.onMomentEvent,
  momentAnswered: moments.onMomentEvent,
  momentAnswerDeleted: moments.onMomentEvent,
}

/** Applies a server event to the local database. May return a notice or message for the caller to store in a chat. */
export async function handleEvent(packet: SocketPacket): Promise<SocketPacket | void> {
  const { name, chat } = packetDefinitionOf(packet) ?? {}
  // The group check comes first, so group events need no entry in the table. A packet without a
  // definition leaves both values undefined, and a name without an entry has no handler: either
  // way nothing is done.
  return chat === 'group' ? handleGroupEvent(packet) : name && HANDLERS[name]?.(packet)
}
