import type { SocketPacket } from '@/wire/packet'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { setReplyRmove } from '@/data/chats/conversations'
import { deleteChat } from '@/data/messages/deleteChat'
import { updateRecall } from '@/data/messages/messages'
import { applyPossiblyEarlyReceipt, updateUnRead } from '@/data/messages/readReceipts'
import { editApply, insertApply } from '@/data/people/friendRequests'
import { deleteFriend, editUserNameMotto, insertFriend } from '@/data/people/users'
import { emitAppEvent } from '@/frame/appEvents'
import { reloadAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { REQUEST_ACCEPTED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { withTimeoutOrSignOut } from '../queues'
import { parseIdsFromContent } from './packetContent'

/** The other user of an event. The sender is the signed-in user if the event comes from another device. */
const peerOf = ({ sender, receiver }: SocketPacket) => Number(sameId(sender, useUser().user?.id) ? receiver : sender)

const notifyChat = (peer: number, changed: number[]) => emitAppEvent('updateMessageList', { type: 'chat', id: peer, changed })

/** Marks the signed-in user's messages as read by the friend. */
export async function onMessagesRead(packet: SocketPacket): Promise<void> {
  const ids = parseIdsFromContent(packet)
  const peer = Number(packet.sender)
  await applyPossiblyEarlyReceipt(ids, { type: 'chat', id: peer }, () => updateUnRead(ids, serverNow(), peer))
    .finally(() => notifyChat(peer, ids))
}

export async function onMessageRecalled(packet: SocketPacket): Promise<void> {
  const [id] = parseIdsFromContent(packet)
  const changed = await updateRecall(id, ACTION.recalled, packet.sender)
  if (changed.length)
    notifyChat(peerOf(packet), changed)
}

export function onAvatarChanged({ sender }: SocketPacket): void {
  reloadAvatar(sender)
  emitAppEvent('avatarChanged', sender)
}

export async function onNameOrMottoChanged({ sender, action, content }: SocketPacket): Promise<void> {
  await editUserNameMotto(sender, { [action === ACTION.nameChanged ? 'name' : 'motto']: content ?? '' })
}

export async function onFriendRequest({ sender, timestamp }: SocketPacket): Promise<void> {
  const { data } = await withTimeoutOrSignOut(FindUserById(sender))
  if (!data)
    return
  await insertApply(sender, data.name, timestamp!)
}

/** Saves the new friend. Returns the greeting from the user who accepted, which begins the chat on both sides. */
export async function onFriendAccepted(packet: SocketPacket): Promise<SocketPacket> {
  const peer = peerOf(packet)
  const { data } = await withTimeoutOrSignOut(FindUserById(peer))
  if (data)
    await insertFriend(data)
  await editApply(peer, { status: REQUEST_ACCEPTED, unread: 0 })
  return { ...packet, content: '我通过了你的朋友验证请求，现在我们可以开始聊天了' }
}

export async function onUnfriended(packet: SocketPacket): Promise<void> {
  const peer = peerOf(packet)
  await deleteFriend(peer)
  // If the user has deleted the contact on another device, the chat is deleted here, too. Otherwise it only ends.
  if (sameId(packet.sender, useUser().user?.id))
    await deleteChat(peer, ACTION.message, undefined, Number(packet.timestamp))
  else
    await setReplyRmove({ type: 'chat', sender: peer }, Number(packet.timestamp))
}
