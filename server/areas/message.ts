/*
 * Sends, forwards and recalls messages, hands out the backlog and the history, and reports who has
 * read what. New messages go through `sendMessageToUser` or `sendMessageToGroup`, while typing and
 * read reports are delivered straight to the other side through `channel`. The app fetches its
 * backlog and afterwards confirms it up to the `until` value it was given. Histories and read
 * reports work on the stored messages, and they check sender and receiver there instead of relying
 * on what the app claims.
 */
import type { ExtendedReply, Routes, SignedInRequest } from '../kernel'
import type { MessageDraft } from '../messaging/posting'
import type { Message, Packet } from '../world/messages'
import type { Forwarded, GroupStatus, OfflineMessages, Readers, SentMessageReply } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { avatarUrl } from '../files/urls'
import { createReplyWithExtraFields } from '../kernel'
import { basicMode } from '../messaging/basicMode'
import { confirmBacklogUntil, confirmPacket, readBacklogAndRememberEnd } from '../messaging/mailboxes'
import { ensureCanMessageUser, ensureGroupMember, recallMessageEverywhere, sendMessageToGroup, sendMessageToUser } from '../messaging/posting'
import { replaceForgedNameInTitle } from '../messaging/titles'
import { nextVoiceTexts } from '../messaging/voices'
import { Refusal } from '../refusal'
import { groups, membersOf, robots } from '../world/groups'
import { chatKeyOf, hasReadGroupMessage, messages, messagesOf, readReceipts, readReceiptsOf } from '../world/messages'
import { nameOf, users } from '../world/people'

const PAGE_SIZE = 20
/** Actions of packets that have their own list in the backlog response; all others share `actionMessageList`. */
const ACTIONS_WITH_LIST: string[] = [ACTION.message, ACTION.systemNotice, ACTION.groupMessage, ACTION.robotMessage, ACTION.serviceNotice, ACTION.officialMessage]

/**
 * Reads the parts that private, group and forwarded messages have in common. `age` and `uuid` are
 * left out entirely if the app hasn't sent them, since spreading `false` adds no property.
 */
function readMessageContent({ fields }: Pick<SignedInRequest, 'fields'>): MessageDraft {
  return {
    content: fields.text('content'),
    format: fields.number('format', 0),
    title: fields.text('title', ''),
    ...fields.has('age') && { age: fields.number('age') },
    ...fields.has('uuid') && { uuid: fields.text('uuid') },
  }
}

/**
 * The reply's main value is the bare message id; the timestamp travels beside it as an extra
 * field.
 */
const toSentReply = ({ id, timestamp }: Readonly<Message>): ExtendedReply<SentMessageReply> => createReplyWithExtraFields(id, { timestamp })

/**
 * Keeps the order of the packets within each list, and orders the lists by first appearance:
 * senders 5, 7, 5 give one list with the first and third packet, then one with the second. No list
 * is ever empty.
 */
function groupBySender<T extends Packet | Readonly<Message>>(packets: T[]): T[][] {
  const lists = new Map<T['sender'], T[]>()
  for (const packet of packets) {
    const list = lists.get(packet.sender)
    list ? list.push(packet) : lists.set(packet.sender, [packet])
  }
  return [...lists.values()]
}

/**
 * Returns one page of a chat's history, latest first: messages with a lower id than `before`, and sent at the time
 * `since` or later.
 */
function historyPage(chat: Pick<Message, 'action' | 'sender' | 'receiver'>, before: number, since = 0): SocketPacket[] {
  // `chat.sender` is the user who reads the history, so only their own messages keep the `uuid`.
  // In private chats the receiver must exist, because the title is built from that user; the p2p
  // route checks this beforehand. The `sender` override comes last in the object, or else the
  // spread message would overwrite it; the name is still taken from the real author.
  return messagesOf(chatKeyOf(chat)).filter(({ id, timestamp }) => id < before && timestamp >= since).sort((one, other) => other.id - one.id).slice(0, PAGE_SIZE).map(message => ({
    ...message,
    uuid: message.sender === chat.sender ? message.uuid : undefined,
    name: message.action === ACTION.robotMessage ? robots.get(message.sender)?.name ?? '' : nameOf(message.sender),
    ...chat.action === ACTION.message && { title: replaceForgedNameInTitle(message.title, users.get(chat.receiver)!) },
    // For group messages, the app expects the group in `sender` and the author in `extra`.
    ...message.action !== ACTION.message && { sender: message.receiver, extra: message.sender },
  }))
}

function readersPage(uids: number[], request: SignedInRequest): Required<Readers> {
  // Pages start at 1: page 2 covers indexes 20 to 39. `total` counts everybody, not just this
  // page.
  const page = request.fields.number('currentPage', 1)
  return {
    total: uids.length,
    readVOList: uids.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE).map(uid => ({
      readUid: uid,
      readName: nameOf(uid),
      readAvatar: avatarUrl(request, uid),
    })),
  }
}

export function messageRoutes(route: Routes) {
  route.post('/message', (request): ExtendedReply<SentMessageReply> => toSentReply(sendMessageToUser(request, request.fields.number('uid'), readMessageContent(request))))
  route.post('/message/group', (request): ExtendedReply<SentMessageReply> => toSentReply(sendMessageToGroup(request, request.fields.number('groupId'), readMessageContent(request))))
  route.post('/message/forward', (request): Forwarded[] => {
    // The `uuid` is separated from the rest because each target gets its own version of it below.
    const { uuid, ...written } = readMessageContent(request)
    // A chat that is listed twice gets the message once, however its action and id are written.
    const targets = new Map(request.fields.list<{ action: string, id: number | string, age?: number }>('receiver').map((one) => {
      // Any action other than a group message is treated as a private one. `Number` makes 5 and
      // "5" the same key, while the action in the key keeps group 5 apart from user 5. If a chat
      // is repeated, the last `age` counts.
      const target = { action: String(one.action) === ACTION.groupMessage ? ACTION.groupMessage : ACTION.message, id: Number(one.id), age: Number(one.age ?? 0) }
      return [`${target.action} ${target.id}`, target]
    }))
    return [...targets].flatMap(([chat, { action, id, age }]) => {
      // Each copy of the message needs its own `uuid`, or else it would be taken for a repeated request.
      const letter = { ...written, age, ...uuid && { uuid: `${uuid} ${chat}` } }
      try {
        // The result has one entry for each chat that got the message, so the app can tell from a
        // missing entry which chats were skipped.
        const sent = action === ACTION.groupMessage ? sendMessageToGroup(request, id, letter) : sendMessageToUser(request, id, letter)
        return [{ id, action, mid: sent.id, timestamp: sent.timestamp }]
      }
      catch (error) {
        // If there are several chats, skips those to which the user may not write, so that the others still get the
        // message.
        if (error instanceof Refusal && targets.size > 1)
          return []
        // A refusal for a single chat reaches the user, and so does any other error. Chats earlier
        // in the list already have their message by then.
        throw error
      }
    })
  })
  route.delete('/message/revoke/:id', (request): void => recallMessageEverywhere(request, messages.get(request.fields.number('id'))))
  route.post('/message/typing', ({ actor, fields }) => {
    const uid = fields.number('uid')
    // Typing is shown only to people whom the user may also write to.
    ensureCanMessageUser(actor.id, uid)
    channel.deliver(uid, { action: ACTION.typing, sender: String(actor.id), receiver: String(uid), timestamp: now() })
  })

  route.get('/message/lookup/offlineNew', ({ session, fields }): OfflineMessages => {
    // The app gets the backlog in pieces only if it sends `most`; in basic mode that field is
    // ignored.
    const inPieces = fields.has('most') && !basicMode.on
    const { backlog, more } = readBacklogAndRememberEnd(session, inPieces ? { after: fields.number('after', 0), most: fields.number('most') } : undefined)
    const packets = backlog.map(({ packet }) => ({ ...packet, createTime: packet.timestamp }))
    // Each packet must end up in exactly one list below. An action that gets its own list
    // therefore also has to be added to `ACTIONS_WITH_LIST`, or its packets would appear a second
    // time in `actionMessageList`.
    const packetsWithAction = (...actions: string[]) => packets.filter(({ action }) => actions.includes(action))
    // `until` is the id of the last backlog entry, not of the packet inside it, and 0 for an empty
    // backlog. The app sends it back to confirm what it has received.
    return {
      systemMessageList: packetsWithAction(ACTION.systemNotice),
      serviceMessageList: packetsWithAction(ACTION.serviceNotice),
      userMessageList: packetsWithAction(ACTION.message),
      groupMessageList: groupBySender(packetsWithAction(ACTION.groupMessage, ACTION.robotMessage)),
      officialMessageList: packetsWithAction(ACTION.officialMessage),
      actionMessageList: packets.filter(({ action }) => !ACTIONS_WITH_LIST.includes(action)),
      ...!basicMode.on && { until: backlog.at(-1)?.id ?? 0, more },
    }
  })
  /** Confirms the backlog up to the packet `until`, so that packets which the app hasn't received yet stay. */
  route.post('/message/receive/all', ({ session, fields }): void =>
    confirmBacklogUntil(session, basicMode.on ? Infinity : fields.has('until') ? fields.number('until') : undefined))
  route.post('/message/receive/:id', ({ session, fields }): void => confirmPacket(session, fields.text('action', ''), fields.number('id')))

  route.post('/message/read', ({ actor, fields }) => {
    const uid = fields.number('uid')
    // Keeps only private messages that this sender really wrote to the user. Unknown ids and
    // messages from other chats are dropped, so nobody can report them as read.
    const read = fields.ids('idList').filter((id) => {
      const message = messages.get(id)
      return message?.action === ACTION.message && message.sender === uid && message.receiver === actor.id
    })
    // If no id is left, the sender hears nothing. Otherwise the ids go out in one packet, for
    // example as "12,15".
    if (read.length)
      channel.deliver(uid, { action: ACTION.read, sender: String(actor.id), receiver: String(uid), content: read.join(','), timestamp: now() })
  })
  route.post('/message/read/group', ({ actor, fields }) => {
    const groupId = fields.number('groupId')
    ensureGroupMember(actor.id, groupId)
    // The app lists the ids by author.
    const ids = new Set(Object.values(fields.record<(number | string)[]>('content')).flat().map(Number))
    // The authors under which the app lists the ids are ignored; the author comes from the stored
    // message. Ids that don't belong to this group are dropped, so membership of one group doesn't
    // allow reports about another.
    const read = [...ids].flatMap(id => messages.get(id) ?? []).filter(({ action, receiver }) => action === ACTION.groupMessage && receiver === groupId)
    // Adds a receipt only where there is none yet, so a repeated report doesn't list the reader
    // twice.
    read.filter(({ id }) => !hasReadGroupMessage(id, actor.id)).forEach(({ id }) => readReceipts.add({ messageId: id, uid: actor.id }))
    // Each author gets one packet with just their own messages. It goes through `read` and not
    // only the new receipts, so a repeated report is delivered again.
    for (const fromAuthor of groupBySender(read)) {
      const [{ sender }] = fromAuthor
      // The group stands in `sender` and the reader in `extra`, the same arrangement as for group
      // messages in the history.
      channel.deliver(sender, { action: ACTION.groupRead, sender: String(groupId), receiver: String(sender), extra: String(actor.id), content: fromAuthor.map(({ id }) => id).join(','), timestamp: now() })
    }
  })

  /** Returns the group message whose readers are requested; throws for everybody but its author. */
  const getOwnGroupMessage = ({ actor, fields }: SignedInRequest) => {
    const message = messages.get(fields.number('messageId'))
    // A missing message and somebody else's get the same refusal, so the answer doesn't reveal
    // which ids exist.
    if (message?.action !== ACTION.groupMessage || message.sender !== actor.id)
      throw new Refusal('消息不存在')
    // Authors who have left the group can no longer see who has read their messages.
    ensureGroupMember(actor.id, message.receiver)
    return message
  }
  route.get('/groupMessageRead/readList', (request): Readers => readersPage(readReceiptsOf(getOwnGroupMessage(request).id).map(({ uid }) => uid), request))
  route.get('/groupMessageRead/noReadList', (request): Readers => {
    const { id, receiver: groupId } = getOwnGroupMessage(request)
    // Starts from the current members, so people who have left the group aren't listed as still
    // having to read the message.
    return readersPage(membersOf(groupId).map(({ uid }) => uid).filter(uid => !hasReadGroupMessage(id, uid)), request)
  })

  route.get('/message/lookup/p2p', ({ actor, fields }): SocketPacket[] => {
    const peer = fields.number('id')
    // Without `fromId` the limit is infinity, which gives the latest page. For the next page, the
    // app sends the lowest id it has, because the limit itself is excluded.
    return users.get(peer) ? historyPage({ action: ACTION.message, sender: actor.id, receiver: peer }, fields.number('fromId', Infinity)) : []
  })
  route.get('/message/lookup/group', ({ actor, fields }): SocketPacket[] => {
    const groupId = fields.number('id')
    // Members may not read messages from before they joined.
    const { createtime } = ensureGroupMember(actor.id, groupId)
    return historyPage({ action: ACTION.groupMessage, sender: actor.id, receiver: groupId }, fields.number('fromId', Infinity), createtime)
  })
  // An unknown group is reported as not banned.
  route.get('/group/groupStatus', ({ fields }): GroupStatus => ({ banned: !!groups.get(fields.number('groupId'))?.banned }))
  // Takes the next text out of the shared queue, so each one is returned once; an empty queue
  // gives an empty string.
  route.post('/message/voiceTransitionText', (): string => nextVoiceTexts.shift() ?? '')
}
