/*
 * Forwards stored messages: one endpoint returns a preview with the possible targets, the other
 * sends the message to a chosen one. Both start with the same lookup, which refuses a message that
 * the user may not read, so knowing its id isn't enough. Targets are the user's groups and
 * friends, given once as recent chats and once as full lists. Forwarding sends a new message in
 * the user's name that takes over just the format and content.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Message } from '../world/messages'
import type { Report, ShareTargets } from '@/wire/dialog'
import { aliasOrName, groupContactsByLetter } from '@/common/texts/groupContactsByLetter'
import { get_text_length } from '@/common/texts/shorten'
import { quoteLabelOf } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { publicFileUrl } from '../files/urls'
import { sendMessageToGroup, sendMessageToUser } from '../messaging/posting'
import { Refusal } from '../refusal'
import { findGroupMember, groups, membershipsOf } from '../world/groups'
import { chatKeyOf, messages, messagesOf } from '../world/messages'
import { friendsOf, users } from '../world/people'

const MAX_PREVIEW_LENGTH = 40

/**
 * Whether the user may read a message, and so forward it. Members of a group may not read its messages from before they
 * joined.
 */
function mayRead(uid: number, { action, sender, receiver, timestamp }: Readonly<Message>): boolean {
  // The action decides what `receiver` means: a user for this one, a group for the others.
  if (action === ACTION.message)
    return [sender, receiver].includes(uid)
  const member = findGroupMember(receiver, uid)
  // Someone who joined at 500 may read a message from 500 but not one from 499. Without a current
  // membership, none of the group's messages can be read.
  return !!member && member.createtime <= timestamp
}

function getReadableMessage({ actor, fields }: SignedInRequest) {
  const message = messages.get(fields.number('mid'))
  // A missing message and an unreadable one get the same refusal, so the answer doesn't reveal
  // which ids exist.
  if (!message || !mayRead(actor.id, message))
    throw new Refusal('无效的消息内容')
  return message
}

export function storedMessageForwardingRoutes(route: Routes) {
  route.get('/dialog/share', (request): ShareTargets => {
    const { format, content } = getReadableMessage(request)
    const picture = (kind: 'user' | 'group', id: number) => publicFileUrl(request, `${kind}-icon`, String(id))
    // A membership whose group isn't found adds nothing, because `flatMap` flattens the empty
    // array away.
    const ownGroups = membershipsOf(request.actor.id).flatMap(({ groupId }) => groups.get(groupId) ?? [])
    // The `!` relies on each friend still having a user record, which cancelling an account keeps.
    const friends = friendsOf(request.actor.id).map(({ fid, alias }) => ({ id: fid, name: users.get(fid)!.name, alias }))
    // `chat` has the shape of a message to the target, just to derive the key of the conversation,
    // and is then dropped from the result. `slice(-1)` gives the last message or an empty array,
    // so targets without messages don't count as recent.
    const recent = [
      ...ownGroups.map(({ id, name }) => ({ cid: id, type: 'group', title: name, avatar: picture('group', id), chat: { action: ACTION.groupMessage, sender: 0, receiver: id } })),
      ...friends.map(friend => ({ cid: friend.id, type: 'normal', title: aliasOrName(friend), avatar: picture('user', friend.id), chat: { action: ACTION.message, sender: request.actor.id, receiver: friend.id } })),
    ].flatMap(({ chat, ...target }) => messagesOf(chatKeyOf(chat)).slice(-1).map(({ timestamp }) => ({ target, timestamp })))
    // The preview is a label for formats that have one, otherwise the shortened text. Recent chats
    // are sorted by their last message, newest first: times 100, 300 and 200 come out as 300, 200,
    // 100.
    return {
      title: '转发到',
      simplecontent: quoteLabelOf(format) ?? get_text_length(content, MAX_PREVIEW_LENGTH),
      dialogs: recent.sort((one, other) => other.timestamp - one.timestamp).map(({ target }) => target),
      friends: groupContactsByLetter(friends, request.actor.id).map(({ letter, data }) => ({
        letter,
        list: data.map(friend => ({ fuid: friend.id, remark: aliasOrName(friend), avatar: picture('user', friend.id) })),
      })),
      groups: ownGroups.map(({ id, name }) => ({ id, name, pic: picture('group', id) })),
    }
  })
  route.once.post('/dialog/share', (request): Report => {
    const { format, content } = getReadableMessage(request)
    // This is the id of a group or of a user, depending on `type`. A type other than `group`, such
    // as the `normal` of the recent chats, means a user.
    const target = request.fields.number('cid')
    // Without `session`, all of the user's devices receive the message, including the one that sends it: the share page
    // doesn't store the sent message by itself.
    const author = { actor: request.actor }
    const letter = { format, content, title: '' }
    if (request.fields.text('type') === 'group')
      sendMessageToGroup(author, target, letter)
    else
      sendMessageToUser(author, target, letter)
    return { type: 'success' }
  })
  route.get('/dialog/clearmsg', (): void => {})
}
