import type { SocketPacket } from '@/wire/packet'
import { getOfficalDetail } from '@/api/officialAccount'
import { editMicro, findOfficial } from '@/data/people/officials'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'
import { withTimeout } from '../queues'

/** Messages from accounts that the user doesn't follow are dropped. */
export async function onOfficialMessage(packet: SocketPacket): Promise<SocketPacket | void> {
  if (await findOfficial(packet.sender))
    return packet
}

export async function onOfficialAccountChanged({ sender, action }: SocketPacket): Promise<void> {
  const { data } = await withTimeout(getOfficalDetail(sender))
  if (!data)
    return
  const { webhook, description, greet, account, name, website } = data
  await editMicro(data.id, { webhook, description, greet, account, name, website })
  if (action === ACTION.officialMenuChanged)
    emitAppEvent('officialMenuChanged', data.id)
}
