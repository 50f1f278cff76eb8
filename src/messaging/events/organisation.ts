import type { SocketPacket } from '@/wire/packet'
import { getData, getDataSecond } from '@/api/account'
import { refreshOrg } from '@/data/accountData'
import { get_clientid } from '@/session/clientId'
import { answerTo } from '../lane'

/** The organisation is read anew as a whole, and only from good answers. */
export async function changed(_: SocketPacket): Promise<void> {
  const [first, second] = await answerTo(Promise.all([get_clientid().then(id => getData(id, true)), getDataSecond(true)]))
  await refreshOrg({ ...first.data, ...second.data })
}
