import type { SocketPacket } from '@/wire/packet'
import { getFzCom, getFzD } from '@/api/moment'
import { sameId } from '@/common/ids'
import { deleteMoment, insertComment, insertFzList, insertMomentRecords, takeEntryBack } from '@/data/moments'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { answerTo } from '../lane'

/** 1: somebody commented on what concerns the user, or liked it; 2: other news that concerns the user */
function concern({ action, extra, title }: SocketPacket): 0 | 1 | 2 {
  const me = useUser().user?.id
  if (!sameId(extra, me) && !sameId(title, me))
    return 0
  return action === ACTION.momentAnswered ? 1 : 2
}

async function commented(notice: SocketPacket): Promise<void> {
  const { data: comment } = await answerTo(getFzCom(notice.content!))
  if (!comment)
    return
  await insertMomentRecords([{ ...notice, isMe: 1, uid: comment.uid }])
  await insertComment([comment])
}

/** Every event of the friend circle is kept as a notice. */
export async function happened(packet: SocketPacket): Promise<void> {
  const isMe = concern(packet)
  const notice: SocketPacket = { ...packet, unread: 1, content: packet.content ?? '', title: packet.title ?? '', extra: packet.extra ?? '' }
  if (isMe === 1)
    return commented(notice)
  await insertMomentRecords([{ ...notice, isMe }])
  if (packet.action === ACTION.momentPosted) {
    const { data } = await answerTo(getFzD(packet.sender))
    if (data)
      await insertFzList([data])
  }
  else if (packet.action === ACTION.momentDeleted) {
    await deleteMoment(packet.sender)
  }
  else if (packet.action === ACTION.momentAnswerDeleted && isMe === 2) {
    await takeEntryBack(notice.content!)
  }
}
