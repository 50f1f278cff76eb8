import type { RedPacketContent, UnsentRedPacket } from '@/wire/redPacket'
import { getUnsentRedPackets } from '@/api/redPacket'
import { forgetAttempts } from '@/api/writes/pendingWrites'
import { serverNow } from '@/common/time/serverTime'
import { getMsg } from '@/data/messages/history'
import { createOwnMessageRow } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { postMessage } from '@/features/chats/postMessage'
import { emitAppEvent } from '@/frame/appEvents'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { DEFAULT_REMARK, RED_PACKET_PICTURES, RED_PACKET_STATE } from '@/wire/redPacket'

/**
 * Number of open pages on which users send red packets. These pages post what was paid for there themselves, so
 * `postUnsentRedPackets` does nothing until they are closed.
 */
let sendingPages = 0

/**
 * Turns `postUnsentRedPackets` off while a page is open that posts its red packets itself. Returns the function that
 * turns it on again and posts what is still unsent.
 */
export function pausePostingUnsentRedPackets(): () => void {
  sendingPages++
  return () => {
    sendingPages--
    postUnsentRedPackets().catch(error => console.debug('red packets', error))
  }
}

/** Posts a paid red packet to its group, whatever page is open. Does nothing if it has been posted before. */
export async function postPaidRedPacket({ id, businessId, remark }: UnsentRedPacket): Promise<void> {
  const me = useUser().user!
  const uuid = `red packet ${id}`
  // Only own messages count: another member could send one with the same `uuid` to prevent the posting.
  if (await getMsg({ uuid, type: 'group', extra: me.id }))
    return
  const content: RedPacketContent & { red_bj: typeof RED_PACKET_PICTURES } = {
    id,
    title: remark || DEFAULT_REMARK,
    is_red_open: RED_PACKET_STATE.open,
    action: Number(ACTION.groupMessage),
    red_bj: RED_PACKET_PICTURES,
    userInfo: { id: me.id, icon: getAvatar(me.id) ?? '', name: me.name },
  }
  const row = createOwnMessageRow({
    action: ACTION.groupMessage,
    sender: businessId,
    receiver: me.id,
    extra: me.id,
    content: JSON.stringify(content),
    format: FORMAT.redPacket,
    title: JSON.stringify({ name: me.name }),
    uuid,
    timestamp: serverNow(),
    loading: 1,
  })
  const stored = await insertMessage(row)
  emitAppEvent('updateMessageList', { type: 'group', id: businessId })
  postMessage({ ...row, id: stored }).catch(error => console.error('red packet', error))
}

/**
 * Posts red packets that were paid for but never appeared in their groups, because the app was closed after the
 * payment.
 */
export async function postUnsentRedPackets(): Promise<void> {
  if (sendingPages || !useUser().token)
    return
  const { data } = await getUnsentRedPackets()
  if (sendingPages)
    return
  forgetAttempts('red packet')
  for (const packet of data)
    await postPaidRedPacket(packet)
}
