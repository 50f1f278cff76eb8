import type { RedPacketContent, UnpostedPacket } from '@/wire/redPacket'
import { unpostedPackets } from '@/api/redPacket'
import { clearPending } from '@/api/writes/pendingWrites'
import { serverNow } from '@/common/time/serverTime'
import { getMsg } from '@/data/messages/history'
import { ownMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { postMessage } from '@/features/chats/posting'
import { raise } from '@/frame/news'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { PACKET, PACKET_PICTURES, USUAL_REMARK } from '@/wire/redPacket'

/** Pages on which a packet is being sent: until they close, nobody else posts what was paid for there. */
let open = 0

export function holdPosting(): () => void {
  open++
  return () => {
    open--
    postForgotten().catch(error => console.debug('red packets', error))
  }
}

/** Puts a packet that is paid for into its chat, whatever page is open. Once, however often it is asked for. */
export async function postPacket({ id, businessId, remark }: UnpostedPacket): Promise<void> {
  const me = useUser().user!
  const uuid = `red packet ${id}`
  // Other members can send texts under this name.
  if (await getMsg({ uuid, type: 'group', extra: me.id }))
    return
  const content: RedPacketContent & { red_bj: typeof PACKET_PICTURES } = {
    id,
    title: remark || USUAL_REMARK,
    is_red_open: PACKET.open,
    action: Number(ACTION.groupMessage),
    red_bj: PACKET_PICTURES,
    userInfo: { id: me.id, icon: getAvatar(me.id) ?? '', name: me.name },
  }
  const row = ownMessage({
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
  raise('updateMessageList', { type: 'group', id: businessId })
  postMessage({ ...row, id: stored }).catch(error => console.error('red packet', error))
}

/** The app may have been closed between the payment and the message: what was paid for appears now. */
export async function postForgotten(): Promise<void> {
  if (open || !useUser().token)
    return
  const { data } = await unpostedPackets()
  if (open)
    return
  clearPending('red packet')
  for (const packet of data)
    await postPacket(packet)
}
