import type { Routes, SignedInRequest } from '../kernel'
import type { Message } from '../world/messages'
import type { Report, ShareTargets } from '@/wire/dialog'
import { aliasOrName, groupByLetter } from '@/common/texts/groupByLetter'
import { get_text_length } from '@/common/texts/shorten'
import { labelOfFormat } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { fileUrl } from '../files/urls'
import { sendToGroup, sendToUser } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findMember, groups, membershipsOf } from '../world/groups'
import { chatKeyOf, messages, messagesOf } from '../world/messages'
import { friendsOf, users } from '../world/people'

const MAX_PREVIEW_LENGTH = 40

/** Whether the user may forward a message. Members may not forward group messages from before they joined. */
function mayRead(uid: number, { action, sender, receiver, timestamp }: Readonly<Message>): boolean {
  if (action === ACTION.message)
    return [sender, receiver].includes(uid)
  const member = findMember(receiver, uid)
  return !!member && member.createtime <= timestamp
}

function getReadableMessage({ actor, fields }: SignedInRequest) {
  const message = messages.get(fields.number('mid'))
  if (!message || !mayRead(actor.id, message))
    throw new Refusal('无效的消息内容')
  return message
}

export function messageSharingRoutes(route: Routes) {
  route.get('/dialog/share', (request): ShareTargets => {
    const { format, content } = getReadableMessage(request)
    const picture = (kind: 'user' | 'group', id: number) => fileUrl(request, `${kind}-icon`, String(id))
    const own = membershipsOf(request.actor.id).flatMap(({ groupId }) => groups.get(groupId) ?? [])
    const friends = friendsOf(request.actor.id).map(({ fid, alias }) => ({ id: fid, name: users.get(fid)!.name, alias }))
    const recent = [
      ...own.map(({ id, name }) => ({ cid: id, type: 'group', title: name, avatar: picture('group', id), chat: { action: ACTION.groupMessage, sender: 0, receiver: id } })),
      ...friends.map(friend => ({ cid: friend.id, type: 'normal', title: aliasOrName(friend), avatar: picture('user', friend.id), chat: { action: ACTION.message, sender: request.actor.id, receiver: friend.id } })),
    ].flatMap(({ chat, ...target }) => messagesOf(chatKeyOf(chat)).slice(-1).map(({ timestamp }) => ({ target, timestamp })))
    return {
      title: '转发到',
      simplecontent: labelOfFormat(format) ?? get_text_length(content, MAX_PREVIEW_LENGTH),
      dialogs: recent.sort((one, other) => other.timestamp - one.timestamp).map(({ target }) => target),
      friends: groupByLetter(friends, request.actor.id).map(({ letter, data }) => ({
        letter,
        list: data.map(friend => ({ fuid: friend.id, remark: aliasOrName(friend), avatar: picture('user', friend.id) })),
      })),
      groups: own.map(({ id, name }) => ({ id, name, pic: picture('group', id) })),
    }
  })
  route.once.post('/dialog/share', (request): Report => {
    const { format, content } = getReadableMessage(request)
    const target = request.fields.number('cid')
    // Without `session`, the requesting device receives the message like all others: the app doesn't store it by itself
    // here.
    const author = { actor: request.actor }
    const letter = { format, content, title: '' }
    if (request.fields.text('type') === 'group')
      sendToGroup(author, target, letter)
    else
      sendToUser(author, target, letter)
    return { type: 'success' }
  })
  route.get('/dialog/clearmsg', (): void => {})
}
