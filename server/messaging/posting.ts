import type { Member } from '../world/groups'
import type { Message } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/messageRefusals'
import { FORMAT } from '@/wire/formats'
import { ALL_MUTED } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { markRedPacketSent, rebuildRedPacketMessage } from '../bank/redPackets'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findMember, groups, isGroupAdmin, membersOf } from '../world/groups'
import { findSentMessage, messages } from '../world/messages'
import { areColleagues, blocksOf, findFriend, users } from '../world/people'
import { nextId, nextUniqueTime } from './ids'
import { removeUndeliveredCopies } from './mailboxes'
import { rebuildPostCard } from './postCards'
import { sanitizeMessageTitle } from './titles'

export interface Author {
  actor: Readonly<User>
  /** The device that sent the message, which needn't receive it */
  session?: Readonly<Session>
}

export interface MessageContent {
  content: string
  format: number
  title: string
  /** Seconds until the message disappears after being read */
  age?: number
  uuid?: string
}

export function ensureMember(uid: number, groupId: number): Readonly<Member> {
  const member = findMember(groupId, uid)
  if (!groups.get(groupId) || !member)
    throw new Refusal('您不在该群聊中')
  return member
}

export function ensureCanMessageUser(uid: number, peer: number): void {
  if (!users.get(peer) || peer === uid)
    throw new Refusal('用户不存在')
  if (blocksOf(peer).some(block => block.fid === uid))
    throw new Refusal(BLOCKED_BY_PEER)
  const isService = [uid, peer].some(id => users.get(id)?.isCustomer)
  if (!isService && !findFriend(peer, uid) && !areColleagues(uid, peer))
    throw new Refusal(NOT_A_FRIEND)
}

export function ensureCanMessageGroup(uid: number, groupId: number): void {
  ensureMember(uid, groupId)
  if (groups.get(groupId)!.banned)
    throw new Refusal('本群已被停用')
  if (groups.get(groupId)!.state === ALL_MUTED && !isGroupAdmin(uid, groupId))
    throw new Refusal('全员禁言')
}

function checkContent(letter: MessageContent, author: number, readers: () => number[], groupId = 0): MessageContent {
  // Only the server sends these notices.
  if (letter.format === FORMAT.redPacketTaken)
    throw new Refusal('无法发送该消息')
  if (letter.format === FORMAT.redPacket && !findSentMessage(author, letter.uuid ?? ''))
    return { ...letter, content: rebuildRedPacketMessage(letter.content, author, groupId) }
  return letter.format === FORMAT.dynamic ? { ...letter, content: rebuildPostCard(letter.content, readers()) } : letter
}

/** Stores and delivers a message. A retry with the same `uuid` returns the first message instead. */
function sendOnce(action: string, sender: number, receiver: number, letter: MessageContent, deliver: (sent: MessageContent & Pick<Message, 'id' | 'timestamp'>) => void): Readonly<Message> {
  const existing = findSentMessage(sender, letter.uuid ?? '')
  if (existing)
    return existing
  const message = messages.add({ id: nextId(), action, sender, receiver, timestamp: nextUniqueTime(), ...letter })
  const { id, timestamp } = message
  deliver({ id, timestamp, ...letter })
  return message
}

export function sendToUser({ actor, session }: Author, peer: number, written: MessageContent): Readonly<Message> {
  ensureCanMessageUser(actor.id, peer)
  const letter = checkContent(written, actor.id, () => [peer])
  const [own, other] = [String(actor.id), String(peer)]
  return sendOnce(ACTION.message, actor.id, peer, letter, (sent) => {
    // Only the author's devices get the `uuid`.
    channel.deliver(peer, { action: ACTION.message, sender: own, receiver: other, ...sent, uuid: undefined, title: sanitizeMessageTitle(letter.title, actor) })
    channel.deliver(actor.id, { action: ACTION.ownMessage, sender: own, receiver: own, extra: other, ...sent, title: sanitizeMessageTitle(letter.title, users.get(peer)!) }, session)
  })
}

export function sendToGroup({ actor, session }: Author, groupId: number, unsigned: MessageContent): Readonly<Message> {
  ensureCanMessageGroup(actor.id, groupId)
  const letter = { ...checkContent(unsigned, actor.id, () => membersOf(groupId).map(({ uid }) => uid), groupId), title: sanitizeMessageTitle(unsigned.title, actor, true) }
  return sendOnce(ACTION.groupMessage, actor.id, groupId, letter, (sent) => {
    if (letter.format === FORMAT.redPacket)
      markRedPacketSent(letter.content)
    channel.deliverToGroup({ action: ACTION.groupMessage, sender: String(groupId), extra: String(actor.id), ...sent }, session)
  })
}

/** Recalls a message. Its author may do so; in a group its owner and managers, too. */
export function recallMessage({ actor, session }: Author, message: Readonly<Message> | undefined): void {
  const inGroup = message?.action !== ACTION.message
  const isOwn = message?.sender === actor.id && message.action !== ACTION.robotMessage
  const mayDo = message && (isOwn || (inGroup && isGroupAdmin(actor.id, message.receiver)))
  if (!mayDo)
    throw new Refusal('无法撤回该消息')
  messages.remove(message.id)
  removeUndeliveredCopies(message.id)
  const recall = { content: String(message.id), timestamp: now() }
  if (inGroup) {
    channel.deliverToGroup({ action: ACTION.groupRecalled, sender: String(message.receiver), extra: String(actor.id), ...recall }, session)
    return
  }
  const packet = { action: ACTION.recalled, sender: String(actor.id), receiver: String(message.receiver), ...recall }
  channel.deliver(message.receiver, packet)
  channel.deliver(actor.id, packet, session)
}
