/*
 * Records moment events as notices and updates the stored moments and comments to match. How the
 * event concerns the user decides the path: an answer that concerns them is fetched before it is
 * recorded, while other events are recorded first and then applied.
 */
import type { SocketPacket } from '@/wire/packet'
import { getFzCom, getFzD } from '@/api/moment'
import { sameId } from '@/common/ids'
import { deleteCommentOrLike, deleteMoment, insertComment, insertFzList, insertMomentRecords, MOMENT_RELEVANCE } from '@/data/moments'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { withTimeoutOrSignOut } from '../queues'

function relevanceForUser({ action, extra, title }: SocketPacket): number {
  const me = useUser().user?.id
  // The event concerns the user if either field holds their id. Otherwise even an answer is only
  // recorded, without fetching the comment.
  if (!sameId(extra, me) && !sameId(title, me))
    return MOMENT_RELEVANCE.none
  return action === ACTION.momentAnswered ? MOMENT_RELEVANCE.reaction : MOMENT_RELEVANCE.other
}

async function onComment(notice: SocketPacket): Promise<void> {
  const { data: comment } = await withTimeoutOrSignOut(getFzCom(notice.content!))
  if (!comment)
    return
  // The record needs the comment's author, so the fetch has to come first. If the comment no
  // longer exists, no notice is kept either.
  await insertMomentRecords([{ ...notice, isMe: MOMENT_RELEVANCE.reaction, uid: comment.uid }])
  await insertComment([comment])
}

/** Saves a friend-circle event as a notice and updates the stored moments and comments. */
export async function onMomentEvent(packet: SocketPacket): Promise<void> {
  const isMe = relevanceForUser(packet)
  const notice: SocketPacket = { ...packet, unread: 1, content: packet.content ?? '', title: packet.title ?? '', extra: packet.extra ?? '' }
  if (isMe === MOMENT_RELEVANCE.reaction)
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
  else if (packet.action === ACTION.momentAnswerDeleted && isMe === MOMENT_RELEVANCE.other) {
    await deleteCommentOrLike(notice.content!)
  }
}
