import type { Call, Extended, Routes } from '../kernel'
import type { Letter } from '../messaging/posting'
import type { Message, Packet } from '../world/messages'
import type { Forwarded, GroupStatus, OfflineMessages, Readers, Sent } from '@/wire/message'
import type { SocketPacket } from '@/wire/packet'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { avatarOf } from '../files/addresses'
import { withFields } from '../kernel'
import { plainServer } from '../messaging/plain'
import { mayWriteTo, mustBeMember, takeBack, writeInto, writeTo } from '../messaging/posting'
import { confirm, confirmBacklog, handOut } from '../messaging/queues'
import { titleWith } from '../messaging/titles'
import { nextVoiceTexts } from '../messaging/voices'
import { Refusal } from '../refusal'
import { groups, membersOf, robots } from '../world/groups'
import { chatOf, messages, messagesOf, readings, readingsOf } from '../world/messages'
import { nameOf, users } from '../world/people'

const PAGE = 20
/** Those that have a list of their own in the backlog */
const LISTED: string[] = [ACTION.message, ACTION.systemNotice, ACTION.groupMessage, ACTION.robotMessage, ACTION.serviceNotice, ACTION.officialMessage]

function letterIn({ fields }: Pick<Call, 'fields'>): Letter {
  return {
    content: fields.text('content'),
    format: fields.number('format', 0),
    title: fields.text('title', ''),
    ...fields.has('age') && { age: fields.number('age') },
    ...fields.has('uuid') && { uuid: fields.text('uuid') },
  }
}

const answerWith = ({ id, timestamp }: Readonly<Message>): Extended<Sent> => withFields(id, { timestamp })

function byGroup(packets: Packet[]): Packet[][] {
  const lists = new Map<string, Packet[]>()
  for (const packet of packets) {
    const list = lists.get(packet.sender)
    list ? list.push(packet) : lists.set(packet.sender, [packet])
  }
  return [...lists.values()]
}

/** Newest first, from before the message that the last page ended with */
function pageOfHistory(chat: Pick<Message, 'action' | 'sender' | 'receiver'>, before: number, since = 0): SocketPacket[] {
  return messagesOf(chatOf(chat)).filter(({ id, timestamp }) => id < before && timestamp >= since).sort((one, other) => other.id - one.id).slice(0, PAGE).map(message => ({
    ...message,
    uuid: message.sender === chat.sender ? message.uuid : undefined,
    name: message.action === ACTION.robotMessage ? robots.get(message.sender)?.name ?? '' : nameOf(message.sender),
    ...chat.action === ACTION.message && { title: titleWith(message.title, users.get(chat.receiver)!) },
    // A group's messages come from the group; who wrote them stands in `extra`.
    ...message.action !== ACTION.message && { sender: message.receiver, extra: message.sender },
  }))
}

function pageOfReaders(uids: number[], call: Call): Required<Readers> {
  const page = call.fields.number('currentPage', 1)
  return {
    total: uids.length,
    readVOList: uids.slice((page - 1) * PAGE, page * PAGE).map(uid => ({
      readUid: uid,
      readName: nameOf(uid),
      readAvatar: avatarOf(call, uid),
    })),
  }
}

export function message(route: Routes) {
  route.post('/message', (call): Extended<Sent> => answerWith(writeTo(call, call.fields.number('uid'), letterIn(call))))
  route.post('/message/group', (call): Extended<Sent> => answerWith(writeInto(call, call.fields.number('groupId'), letterIn(call))))
  route.post('/message/forward', (call): Forwarded[] => {
    const targets = call.fields.list<{ action: string, id: number | string, age?: number }>('receiver')
    const { uuid, ...written } = letterIn(call)
    // Who is named twice gets it once.
    const each = new Map(targets.map(one => [`${one.action} ${one.id}`, one])).values()
    return [...each].flatMap(({ action, id, age }) => {
      // One name for the request makes one for each that gets it.
      const letter = { ...written, age: Number(age ?? 0), ...uuid && { uuid: `${uuid} ${action} ${id}` } }
      try {
        const sent = String(action) === ACTION.groupMessage ? writeInto(call, Number(id), letter) : writeTo(call, Number(id), letter)
        return [{ id: Number(id), action, mid: sent.id, timestamp: sent.timestamp }]
      }
      catch (error) {
        // One who doesn't want it keeps nobody else from getting it.
        if (error instanceof Refusal && targets.length > 1)
          return []
        throw error
      }
    })
  })
  route.delete('/message/revoke/:id', (call): void => takeBack(call, messages.get(call.fields.number('id'))))
  route.post('/message/typing', ({ actor, fields }) => {
    const uid = fields.number('uid')
    mayWriteTo(actor.id, uid)
    channel.deliver(uid, { action: ACTION.typing, sender: String(actor.id), receiver: String(uid), timestamp: now() })
  })

  route.get('/message/lookup/offlineNew', ({ session, fields }): OfflineMessages => {
    const inPieces = fields.has('most') && !plainServer.on
    const { backlog, more } = handOut(session, inPieces ? { after: fields.number('after', 0), most: fields.number('most') } : undefined)
    const packets = backlog.map(({ packet }) => ({ ...packet, createTime: packet.timestamp }))
    const of = (...actions: string[]) => packets.filter(({ action }) => actions.includes(action))
    return {
      systemMessageList: of(ACTION.systemNotice),
      serviceMessageList: of(ACTION.serviceNotice),
      userMessageList: of(ACTION.message),
      groupMessageList: byGroup(of(ACTION.groupMessage, ACTION.robotMessage)),
      officialMessageList: of(ACTION.officialMessage),
      actionMessageList: packets.filter(({ action }) => !LISTED.includes(action)),
      ...!plainServer.on && { until: backlog.at(-1)?.id ?? 0, more },
    }
  })
  /** What came after the backlog was handed out isn't confirmed with it. */
  route.post('/message/receive/all', ({ session, fields }): void =>
    confirmBacklog(session, plainServer.on ? Infinity : fields.has('until') ? fields.number('until') : undefined))
  route.post('/message/receive/:id', ({ session, fields }): void => confirm(session, fields.text('action', ''), fields.number('id')))

  route.post('/message/read', ({ actor, fields }) => {
    const uid = fields.number('uid')
    const read = fields.ids('idList').filter((id) => {
      const message = messages.get(id)
      return message?.action === ACTION.message && message.sender === uid && message.receiver === actor.id
    })
    if (read.length)
      channel.deliver(uid, { action: ACTION.read, sender: String(actor.id), receiver: String(uid), content: read.join(','), timestamp: now() })
  })
  route.post('/message/read/group', ({ actor, fields }) => {
    const groupId = fields.number('groupId')
    mustBeMember(actor.id, groupId)
    for (const [author, ids] of Object.entries(fields.record<(number | string)[]>('content'))) {
      const read = [ids].flat().map(Number).filter((id) => {
        const message = messages.get(id)
        return message?.action === ACTION.groupMessage && message.receiver === groupId && message.sender === Number(author)
      })
      read.filter(id => !readingsOf(id).some(({ uid }) => uid === actor.id)).forEach(messageId => readings.add({ messageId, uid: actor.id }))
      if (read.length)
        channel.deliver(Number(author), { action: ACTION.groupRead, sender: String(groupId), receiver: author, extra: String(actor.id), content: read.join(','), timestamp: now() })
    }
  })

  /** Who has read a group message, for its author */
  const readersOf = ({ actor, fields }: Call) => {
    const message = messages.get(fields.number('messageId'))
    if (message?.action !== ACTION.groupMessage || message.sender !== actor.id)
      throw new Refusal('消息不存在')
    mustBeMember(actor.id, message.receiver)
    return { groupId: message.receiver, readers: readingsOf(message.id).map(({ uid }) => uid) }
  }
  route.get('/groupMessageRead/readList', (call): Readers => pageOfReaders(readersOf(call).readers, call))
  route.get('/groupMessageRead/noReadList', (call): Readers => {
    const { groupId, readers } = readersOf(call)
    const others = membersOf(groupId).map(({ uid }) => uid).filter(uid => !readers.includes(uid))
    return pageOfReaders(others, call)
  })

  route.get('/message/lookup/p2p', ({ actor, fields }): SocketPacket[] => {
    const peer = fields.number('id')
    return users.get(peer) ? pageOfHistory({ action: ACTION.message, sender: actor.id, receiver: peer }, fields.number('fromId', Infinity)) : []
  })
  route.get('/message/lookup/group', ({ actor, fields }): SocketPacket[] => {
    const groupId = fields.number('id')
    // What a group said before somebody came isn't theirs to read.
    const { createtime } = mustBeMember(actor.id, groupId)
    return pageOfHistory({ action: ACTION.groupMessage, sender: actor.id, receiver: groupId }, fields.number('fromId', Infinity), createtime)
  })
  route.get('/group/groupStatus', ({ fields }): GroupStatus => ({ banned: !!groups.get(fields.number('groupId'))?.banned }))
  route.post('/message/voiceTransitionText', (): string => nextVoiceTexts.shift() ?? '')
}
