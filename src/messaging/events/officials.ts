import type { SocketPacket } from '@/wire/packet'
import { getOfficalDetail } from '@/api/officialAccount'
import { editMicro, findOfficial } from '@/data/people/officials'
import { raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'
import { answerTo } from '../lane'

/** A message of an account that the user doesn't follow is nobody's. */
export async function wrote(packet: SocketPacket): Promise<SocketPacket | void> {
  if (await findOfficial(packet.sender))
    return packet
}

export async function changed({ sender, action }: SocketPacket): Promise<void> {
  const { data } = await answerTo(getOfficalDetail(sender))
  if (!data)
    return
  const { webhook, description, greet, account, name, website } = data
  await editMicro(data.id, { webhook, description, greet, account, name, website })
  if (action === ACTION.officialMenuChanged)
    raise('officialMenuChanged', data.id)
}
