import type { SocketPacket } from '@/wire/packet'
import type { PacketName } from '@/wire/packets'
import { kindOf } from '@/wire/packets'
import { blocked, unblocked } from './blockedBy'
import * as friends from './friends'
import { handleGroupEvent } from './groups'
import * as moments from './moments'
import * as officials from './officials'
import * as organisation from './organisation'

type Handler = (packet: SocketPacket) => Promise<SocketPacket | void> | void

const HANDLERS: Partial<Record<PacketName, Handler>> = {
  read: friends.read,
  recalled: friends.recalled,
  pictureChanged: friends.changedPicture,
  nameChanged: friends.renamed,
  mottoChanged: friends.renamed,
  friendAsked: friends.asked,
  friendAccepted: friends.accepted,
  unfriended: friends.unfriended,
  blocked,
  unblocked,
  officialMessage: officials.wrote,
  officialChanged: officials.changed,
  officialMenuChanged: officials.changed,
  organisationChanged: organisation.changed,
  momentPosted: moments.happened,
  momentDeleted: moments.happened,
  momentAnswered: moments.happened,
  momentAnswerDeleted: moments.happened,
}

/** Applies a server event to the local store. Answers the line that it leaves in a chat, if any; who calls stores it. */
export async function handleEvent(packet: SocketPacket): Promise<SocketPacket | void> {
  const { name, chat } = kindOf(packet) ?? {}
  return chat === 'group' ? handleGroupEvent(packet) : name && HANDLERS[name]?.(packet)
}
