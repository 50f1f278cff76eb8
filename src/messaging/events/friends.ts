import type { SocketPacket } from '@/wire/packet'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { setReplyRmove } from '@/data/chats/conversations'
import { updateRecall } from '@/data/messages/messages'
import { countReceipt, updateUnRead } from '@/data/messages/readReceipts'
import { editApply, insertApply } from '@/data/people/friendRequests'
import { deleteFriend, editUserNameMotto, insertFriend } from '@/data/people/users'
import { raise } from '@/frame/news'
import { renewAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ACCEPTED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { answerTo } from '../lane'
import { idsIn } from './packet'

/** The other side of a friendship; what the user did on another device comes with the user as its sender. */
const peerOf = ({ sender, receiver }: SocketPacket) => Number(sameId(sender, useUser().user?.id) ? receiver : sender)

const changedIn = (peer: number, changed: number[]) => raise('updateMessageList', { type: 'chat', id: peer, changed })

/** The peer has read what the user wrote. */
export async function read(packet: SocketPacket): Promise<void> {
  const ids = idsIn(packet)
  const peer = Number(packet.sender)
  await countReceipt(ids, { type: 'chat', id: peer }, () => updateUnRead(ids, serverNow(), peer))
    .finally(() => changedIn(peer, ids))
}

export async function recalled(packet: SocketPacket): Promise<void> {
  const [id] = idsIn(packet)
  const changed = await updateRecall(id, ACTION.recalled, packet.sender)
  if (changed.length)
    changedIn(peerOf(packet), changed)
}

export function changedPicture({ sender }: SocketPacket): void {
  renewAvatar(sender)
  raise('newFace', sender)
}

/** A friend has changed the name or the motto. */
export async function renamed({ sender, action, content }: SocketPacket): Promise<void> {
  await editUserNameMotto(sender, { [action === ACTION.nameChanged ? 'name' : 'motto']: content ?? '' })
}

export async function asked({ sender, timestamp }: SocketPacket): Promise<void> {
  const { data } = await answerTo(FindUserById(sender))
  if (!data)
    return
  await insertApply(sender, data.name, timestamp!)
}

/** Both sides of a new friendship begin their chat with the word of the one who accepted it. */
export async function accepted(packet: SocketPacket): Promise<SocketPacket> {
  const peer = peerOf(packet)
  const { data } = await answerTo(FindUserById(peer))
  if (data)
    await insertFriend(data)
  await editApply(peer, { status: ACCEPTED, unread: 0 })
  return { ...packet, content: '我通过了你的朋友验证请求，现在我们可以开始聊天了' }
}

export async function unfriended({ sender, timestamp }: SocketPacket): Promise<void> {
  const peer = Number(sender)
  await deleteFriend(peer)
  await setReplyRmove({ type: 'chat', sender: peer }, Number(timestamp))
}
