import type { Member } from '../world/groups'
import type { Message } from '../world/messages'
import type { User } from '../world/people'
import type { Session } from '../world/sessions'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/messageRefusals'
import { FORMAT } from '@/wire/formats'
import { ALL_MUTED } from '@/wire/group'
import { ACTION } from '@/wire/packets'
import { markRedPacketSent, rebuildRedPacketContent } from '../bank/redPackets'
import { channel } from '../channel'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { findGroupMember, groups, isGroupAdmin, membersOf } from '../world/groups'
import { findMessageByUuid, messages } from '../world/messages'
import { areColleagues, blocksOf, findFriend, users } from '../world/people'
import { nextId, nextUniqueTime } from './ids'
import { removeUndeliveredMessageCopies } from './mailboxes'
import { canContainPostCards, rebuildPostCards } from './postCards'
import { replaceForgedNameInTitle } from './titles'

export interface MessageSender {
  actor: Readonly<User>
  /** The device that sent the message, which needn't receive it */
  session?: Readonly<Session>
}

export interface MessageDraft {
  content: string
  format: number
  title: string
  /** Seconds until the message disappears after being read */
  age?: number
  uuid?: string
}

export function ensureGroupMember(uid: number, groupId: number): Readonly<Member> {
  const member = findGroupMember(groupId, uid)
  if (!groups.get(groupId) || !member)
    throw new Refusal('您不在该群聊中')
  return member
}

/** Returns why a user may not message another one, or undefined if that's allowed. */
function findMessageRefusal(uid: number, peer: number): string | undefined {
  if (!users.get(peer) || peer === uid)
    return '用户不存在'
  if (blocksOf(peer).some(block => block.fid === uid))
    return BLOCKED_BY_PEER
  const isService = [uid, peer].some(id => users.get(id)?.isCustomer)
  return isService || findFriend(peer, uid) || areColleagues(uid, peer) ? undefined : NOT_A_FRIEND
}

/**
 * Whether a user may message another one. Use this for lists of people: with thousands, throwing and catching refusals
 * would block the server.
 */
export const canMessageUser = (uid: number, peer: number): boolean => !findMessageRefusal(uid, peer)

export function ensureCanMessageUser(uid: number, peer: number): void {
  const reason = findMessageRefusal(uid, peer)
  if (reason)
    throw new Refusal(reason)
}

export function ensureCanMessageGroup(uid: number, groupId: number): void {
  ensureGroupMember(uid, groupId)
  if (groups.get(groupId)!.banned)
    throw new Refusal('本群已被停用')
  if (groups.get(groupId)!.state === ALL_MUTED && !isGroupAdmin(uid, groupId))
    throw new Refusal('全员禁言')
}

function checkContent(draft: MessageDraft, author: number, readers: () => number[], groupId = 0): MessageDraft {
  // Only the server may send the notice that somebody has opened a red packet.
  if (draft.format === FORMAT.redPacketTaken)
    throw new Refusal('无法发送该消息')
  if (draft.format === FORMAT.redPacket && !findMessageByUuid(author, draft.uuid ?? ''))
    return { ...draft, content: rebuildRedPacketContent(draft.content, author, groupId) }
  return canContainPostCards(draft.format) ? { ...draft, content: rebuildPostCards(draft, readers()) } : draft
}

/** Stores and delivers a message. A retry with the same `uuid` returns the first message instead. */
function sendOnce(action: string, sender: number, receiver: number, draft: MessageDraft, deliver: (sent: MessageDraft & Pick<Message, 'id' | 'timestamp'>) => void): Readonly<Message> {
  const existing = findMessageByUuid(sender, draft.uuid ?? '')
  if (existing)
    return existing
  const message = messages.add({ id: nextId(), action, sender, receiver, timestamp: nextUniqueTime(), ...draft })
  const { id, timestamp } = message
  deliver({ id, timestamp, ...draft })
  return message
}

export function sendMessageToUser({ actor, session }: MessageSender, peer: number, draft: MessageDraft): Readonly<Message> {
  ensureCanMessageUser(actor.id, peer)
  const checkedDraft = checkContent(draft, actor.id, () => [peer])
  const [ownId, peerId] = [String(actor.id), String(peer)]
  return sendOnce(ACTION.message, actor.id, peer, checkedDraft, (sent) => {
    // Only the author's own devices get the `uuid`, by which they recognise the message.
    channel.deliver(peer, { action: ACTION.message, sender: ownId, receiver: peerId, ...sent, uuid: undefined, title: replaceForgedNameInTitle(checkedDraft.title, actor) })
    channel.deliver(actor.id, { action: ACTION.ownMessage, sender: ownId, receiver: ownId, extra: peerId, ...sent, title: replaceForgedNameInTitle(checkedDraft.title, users.get(peer)!) }, session)
  })
}

export function sendMessageToGroup({ actor, session }: MessageSender, groupId: number, draft: MessageDraft): Readonly<Message> {
  ensureCanMessageGroup(actor.id, groupId)
  const checkedDraft = { ...checkContent(draft, actor.id, () => membersOf(groupId).map(({ uid }) => uid), groupId), title: replaceForgedNameInTitle(draft.title, actor, true) }
  return sendOnce(ACTION.groupMessage, actor.id, groupId, checkedDraft, (sent) => {
    if (checkedDraft.format === FORMAT.redPacket)
      markRedPacketSent(checkedDraft.content)
    channel.deliverToGroup({ action: ACTION.groupMessage, sender: String(groupId), extra: String(actor.id), ...sent }, session)
  })
}

/**
 * Deletes a message on the server and on all phones. Throws unless the user is its author or, in a group, its owner or
 * a manager.
 */
export function recallMessageEverywhere({ actor, session }: MessageSender, message: Readonly<Message> | undefined): void {
  const inGroup = message?.action !== ACTION.message
  const isOwn = message?.sender === actor.id && message.action !== ACTION.robotMessage
  const mayRecall = message && (isOwn || (inGroup && isGroupAdmin(actor.id, message.receiver)))
  if (!mayRecall)
    throw new Refusal('无法撤回该消息')
  messages.remove(message.id)
  removeUndeliveredMessageCopies(message.id)
  const recall = { content: String(message.id), timestamp: now() }
  if (inGroup) {
    channel.deliverToGroup({ action: ACTION.groupRecalled, sender: String(message.receiver), extra: String(actor.id), ...recall }, session)
    return
  }
  const packet = { action: ACTION.recalled, sender: String(actor.id), receiver: String(message.receiver), ...recall }
  channel.deliver(message.receiver, packet)
  channel.deliver(actor.id, packet, session)
}
