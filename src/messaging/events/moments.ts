import type { SocketPacket } from '@/wire/packet'
import { getFzCom, getFzD } from '@/api/moment'
import { sameId } from '@/common/ids'
import { deleteCommentOrLike, deleteMoment, insertComment, insertFzList, insertMomentRecords } from '@/data/moments'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { withTimeoutOrSignOut } from '../queues'

/** How an event concerns the user. 1: a comment or like for the user; 2: another event about the user; 0: not at all */
function relevanceForUser({ action, extra, title }: SocketPacket): 0 | 1 | 2 {
  const me = useUser().user?.id
  if (!sameId(extra, me) && !sameId(title, me))
    return 0
  return action === ACTION.momentAnswered ? 1 : 2
}

async function onComment(notice: SocketPacket): Promise<void> {
  const { data: comment } = await withTimeoutOrSignOut(getFzCom(notice.content!))
  if (!comment)
    return
  await insertMomentRecords([{ ...notice, isMe: 1, uid: comment.uid }])
  await insertComment([comment])
}

/** Saves a friend-circle event as a notice and updates the stored moments and comments. */
export async function onMomentEvent(packet: SocketPacket): Promise<void> {
  const isMe = relevanceForUser(packet)
  const notice: SocketPacket = { ...packet, unread: 1, content: packet.content ?? '', title: packet.title ?? '', extra: packet.extra ?? '' }
  if (isMe === 1)
    return onComment(notice)
  await insertMomentRecords([{ ...notice, isMe }])
  if (packet.action === ACTION.momentPosted) {
    const { data } = await withTimeoutOrSignOut(getFzD(packet.sender))
    if (data)
      await insertFzList([data])
  }
  else if (packet.action === ACTION.momentDeleted) {
    await deleteMoment(packet.sender)
  }
  else if (packet.action === ACTION.momentAnswerDeleted && isMe === 2) {
    await deleteCommentOrLike(notice.content!)
  }
}
