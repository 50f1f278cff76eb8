import type { SocketPacket } from '@/api/packet'
import { FindUserById } from '@/api/friend'
import { sameId } from '@/common/ids'
import { editReply, setReplyRmove, updateReply } from '@/data/conversations'
import { editApply, findApply, insertApply } from '@/data/friendRequests'
import { updateRecall } from '@/data/messages'
import { countReceipt, updateUnRead } from '@/data/readReceipts'
import { deleteFriend, editUserNameMotto, insertFriend } from '@/data/users'
import { raise } from '@/frame/news'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { answerTo } from '../lane'
import { idsIn } from './packet'

const ACCEPTED = 1

/** The other side of a friendship; what the user did on another device comes with the user as its sender. */
const peerOf = ({ sender, receiver }: SocketPacket) => Number(sameId(sender, useUser().user?.id) ? receiver : sender)

const changedIn = (peer: number, changed: number[]) => raise('updateMessageList', { type: 'chat', id: peer, changed })

/** The peer has read what the user wrote. */
export async function read(packet: SocketPacket): Promise<void> {
  const ids = idsIn(packet)
  const peer = Number(packet.sender)
  await countReceipt(ids, { type: 'chat', id: peer }, () => updateUnRead(ids, Date.now(), peer))
    .finally(() => changedIn(peer, ids))
}

export async function recalled(packet: SocketPacket): Promise<void> {
  const [id] = idsIn(packet)
  if (!await updateRecall(id, '101', packet.sender))
    return
  await updateReply()
  changedIn(peerOf(packet), [id])
}

/** A picture that has changed is fetched under a new address. */
export async function changedPicture({ sender }: SocketPacket): Promise<void> {
  setItem(`avatar_${sender}`, (getItem(`avatar_${sender}`) ?? 0) + 1)
  raise('refreshUser', Number(sender))
}

/** A friend has changed the name (103) or the motto (104). */
export async function renamed({ sender, action, content }: SocketPacket): Promise<void> {
  await editUserNameMotto(sender, { [sameId(action, 103) ? 'name' : 'motto']: content ?? '' })
  raise('refreshUser', Number(sender))
}

export async function asked({ sender, timestamp }: SocketPacket): Promise<void> {
  const { data } = await answerTo(FindUserById(sender))
  if (!data)
    return
  await insertApply(sender, data.name, timestamp!)
  useUser().applyFriend = await findApply()
  raise('newFriend')
}

/** Both sides of a new friendship begin their chat with the word of the one who accepted it. */
export async function accepted(packet: SocketPacket): Promise<SocketPacket> {
  const peer = peerOf(packet)
  const { data } = await answerTo(FindUserById(peer))
  await insertFriend(data)
  // Words of the new friend may have come first.
  await editReply({ type: 'chat', sender: peer }, { name: data.name, alias: data.alias ?? '' })
  await editApply(peer, { status: ACCEPTED, unread: 0 })
  raise('RefreshBook', peer)
  raise('refreshUser', peer)
  return { ...packet, content: '我通过了你的朋友验证请求，现在我们可以开始聊天了' }
}

export async function unfriended({ sender, timestamp }: SocketPacket): Promise<void> {
  const peer = Number(sender)
  await deleteFriend(peer)
  await setReplyRmove({ type: 'chat', sender: peer }, Number(timestamp))
  await updateReply()
  raise('updateReply', { type: 'chat', id: peer })
  raise('RefreshBook', peer)
}
