import type { Member } from '../world/groups'
import type { Message } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/refusals'
import { FORMAT } from '@/wire/formats'
import { ALL_MUTED } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { markPosted, truePacket } from '../bank/redPackets'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findMember, groups, leads, membersOf } from '../world/groups'
import { findSent, messages } from '../world/messages'
import { areColleagues, blocksOf, findFriend, users } from '../world/people'
import { nextId, nextTime } from './ids'
import { trueCard } from './postCards'
import { withdraw } from './queues'
import { titleWith } from './titles'

export interface Author {
  actor: Readonly<User>
  /** The device that it was written on has the message already. */
  session?: Readonly<Session>
}

export interface Letter {
  content: string
  format: number
  title: string
  /** Seconds that it lives once it is read */
  age?: number
  uuid?: string
}

export function mustBeMember(uid: number, groupId: number): Readonly<Member> {
  const member = findMember(groupId, uid)
  if (!groups.get(groupId) || !member)
    throw new Refusal('您不在该群聊中')
  return member
}

export function mayWriteTo(uid: number, peer: number): void {
  if (!users.get(peer) || peer === uid)
    throw new Refusal('用户不存在')
  if (blocksOf(peer).some(block => block.fid === uid))
    throw new Refusal(BLOCKED_BY_PEER)
  const isService = [uid, peer].some(id => users.get(id)?.isCustomer)
  if (!isService && !findFriend(peer, uid) && !areColleagues(uid, peer))
    throw new Refusal(NOT_A_FRIEND)
}

export function mayWriteInto(uid: number, groupId: number): void {
  mustBeMember(uid, groupId)
  if (groups.get(groupId)!.banned)
    throw new Refusal('本群已被停用')
  if (groups.get(groupId)!.state === ALL_MUTED && !leads(uid, groupId))
    throw new Refusal('全员禁言')
}

function checked(letter: Letter, author: number, readers: () => number[], groupId = 0): Letter {
  // It stands in the chat as a line of the app's own, which no person writes.
  if (letter.format === FORMAT.redPacketTaken)
    throw new Refusal('无法发送该消息')
  if (letter.format === FORMAT.redPacket && !findSent(author, letter.uuid ?? ''))
    return { ...letter, content: truePacket(letter.content, author, groupId) }
  return letter.format === FORMAT.dynamic ? { ...letter, content: trueCard(letter.content, readers()) } : letter
}

/** Sent again because the first answer got lost, it is the same message. */
function keepOnce(action: string, sender: number, receiver: number, letter: Letter, deliver: (sent: Letter & Pick<Message, 'id' | 'timestamp'>) => void): Readonly<Message> {
  const known = findSent(sender, letter.uuid ?? '')
  if (known)
    return known
  const message = messages.add({ id: nextId(), action, sender, receiver, timestamp: nextTime(), ...letter })
  const { id, timestamp } = message
  deliver({ id, timestamp, ...letter })
  return message
}

export function writeTo({ actor, session }: Author, peer: number, written: Letter): Readonly<Message> {
  mayWriteTo(actor.id, peer)
  const letter = checked(written, actor.id, () => [peer])
  const [own, other] = [String(actor.id), String(peer)]
  return keepOnce(ACTION.message, actor.id, peer, letter, (sent) => {
    // Only the author's devices know the message by its `uuid`.
    channel.deliver(peer, { action: ACTION.message, sender: own, receiver: other, ...sent, uuid: undefined, title: titleWith(letter.title, actor) })
    channel.deliver(actor.id, { action: ACTION.ownMessage, sender: own, receiver: own, extra: other, ...sent, title: titleWith(letter.title, users.get(peer)!) }, session)
  })
}

export function writeInto({ actor, session }: Author, groupId: number, unsigned: Letter): Readonly<Message> {
  mayWriteInto(actor.id, groupId)
  const letter = { ...checked(unsigned, actor.id, () => membersOf(groupId).map(({ uid }) => uid), groupId), title: titleWith(unsigned.title, actor, true) }
  return keepOnce(ACTION.groupMessage, actor.id, groupId, letter, (sent) => {
    if (letter.format === FORMAT.redPacket)
      markPosted(letter.content)
    channel.deliverToGroup({ action: ACTION.groupMessage, sender: String(groupId), extra: String(actor.id), ...sent }, session)
  })
}

/** The author takes a message back; in a group its owner and managers may too. */
export function takeBack({ actor, session }: Author, message: Readonly<Message> | undefined): void {
  const inGroup = message?.action !== ACTION.message
  const isOwn = message?.sender === actor.id && message.action !== ACTION.robotMessage
  const mayDo = message && (isOwn || (inGroup && leads(actor.id, message.receiver)))
  if (!mayDo)
    throw new Refusal('无法撤回该消息')
  messages.remove(message.id)
  withdraw(message.id)
  const recall = { content: String(message.id), timestamp: now() }
  if (inGroup) {
    channel.deliverToGroup({ action: ACTION.groupRecalled, sender: String(message.receiver), extra: String(actor.id), ...recall }, session)
    return
  }
  const packet = { action: ACTION.recalled, sender: String(actor.id), receiver: String(message.receiver), ...recall }
  channel.deliver(message.receiver, packet)
  channel.deliver(actor.id, packet, session)
}
