import type { Call, Routes } from '../kernel'
import type { Message } from '../world/messages'
import type { Report, ShareTargets } from '@/wire/dialog'
import { letterGroups, shownName } from '@/common/texts/letterGroups'
import { get_text_length } from '@/common/texts/shorten'
import { labelOfFormat } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { addressOf } from '../files/addresses'
import { writeInto, writeTo } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findMember, groups, membershipsOf } from '../world/groups'
import { chatOf, messages, messagesOf } from '../world/messages'
import { friendsOf, users } from '../world/people'

const SHORT = 40

/** What a group said before somebody came isn't theirs to hand on. */
function reads(uid: number, { action, sender, receiver, timestamp }: Readonly<Message>): boolean {
  if (action === ACTION.message)
    return [sender, receiver].includes(uid)
  const member = findMember(receiver, uid)
  return !!member && member.createtime <= timestamp
}

function readable({ actor, fields }: Call) {
  const message = messages.get(fields.number('mid'))
  if (!message || !reads(actor.id, message))
    throw new Refusal('无效的消息内容')
  return message
}

export function dialog(route: Routes) {
  route.get('/dialog/share', (call): ShareTargets => {
    const { format, content } = readable(call)
    const picture = (kind: 'user' | 'group', id: number) => addressOf(call, `${kind}-icon`, String(id))
    const own = membershipsOf(call.actor.id).flatMap(({ groupId }) => groups.get(groupId) ?? [])
    const friends = friendsOf(call.actor.id).map(({ fid, alias }) => ({ id: fid, name: users.get(fid)!.name, alias }))
    const recent = [
      ...own.map(({ id, name }) => ({ cid: id, type: 'group', title: name, avatar: picture('group', id), chat: { action: ACTION.groupMessage, sender: 0, receiver: id } })),
      ...friends.map(friend => ({ cid: friend.id, type: 'normal', title: shownName(friend), avatar: picture('user', friend.id), chat: { action: ACTION.message, sender: call.actor.id, receiver: friend.id } })),
    ].flatMap(({ chat, ...target }) => messagesOf(chatOf(chat)).slice(-1).map(({ timestamp }) => ({ target, timestamp })))
    return {
      title: '转发到',
      simplecontent: labelOfFormat(format) ?? get_text_length(content, SHORT),
      dialogs: recent.sort((one, other) => other.timestamp - one.timestamp).map(({ target }) => target),
      friends: letterGroups(friends, call.actor.id).map(({ letter, data }) => ({
        letter,
        list: data.map(friend => ({ fuid: friend.id, remark: shownName(friend), avatar: picture('user', friend.id) })),
      })),
      groups: own.map(({ id, name }) => ({ id, name, pic: picture('group', id) })),
    }
  })
  route.once.post('/dialog/share', (call): Report => {
    const { format, content } = readable(call)
    const target = call.fields.number('cid')
    // The device that asks doesn't keep it by itself: it hears of it like the others.
    const author = { actor: call.actor }
    const letter = { format, content, title: '' }
    if (call.fields.text('type') === 'group')
      writeInto(author, target, letter)
    else
      writeTo(author, target, letter)
    return { type: 'success' }
  })
  route.get('/dialog/clearmsg', (): void => {})
}
