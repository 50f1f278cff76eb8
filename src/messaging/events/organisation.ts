import type { SocketPacket } from '@/wire/packet'
import { getData, getDataSecond } from '@/api/account'
import { refreshOrg } from '@/data/storeAccountData'
import { get_clientid } from '@/session/clientId'
import { withTimeout } from '../queues'

/** Reloads the whole organisation. */
export async function onOrganisationChanged(_: SocketPacket): Promise<void> {
  const [first, second] = await withTimeout(Promise.all([get_clientid().then(id => getData(id, true)), getDataSecond(true)]))
  await refreshOrg({ ...first.data, ...second.data })
}
