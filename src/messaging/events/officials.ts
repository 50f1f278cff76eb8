/*
 * Handles what official accounts send. Messages go back to the caller only if the account is
 * stored locally; a changed account is fetched again, since the event is used only for its id and
 * action.
 */
import type { SocketPacket } from '@/wire/packet'
import { getOfficalDetail } from '@/api/officialAccount'
import { editMicro, findOfficial } from '@/data/people/officials'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'
import { withTimeoutOrSignOut } from '../queues'

/** Returns a message from an official account for storing, or nothing if the user doesn't follow the account. */
export async function returnMessageIfFollowed(packet: SocketPacket): Promise<SocketPacket | void> {
  if (await findOfficial(packet.sender))
    return packet
}

export async function onOfficialAccountChanged({ sender, action }: SocketPacket): Promise<void> {
  const { data } = await withTimeoutOrSignOut(getOfficalDetail(sender))
  if (!data)
    return
  const { webhook, description, greet, account, name, website } = data
  await editMicro(data.id, { webhook, description, greet, account, name, website })
  // Emitted only after the new details have been saved. Without data from the server, the stored
  // account stays as it is.
  if (action === ACTION.officialMenuChanged)
    emitAppEvent('officialMenuChanged', data.id)
}
