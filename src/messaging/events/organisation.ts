import type { SocketPacket } from '@/wire/packet'
import { getData, getDataSecond } from '@/api/account'
import { refreshOrg } from '@/data/storeAccountData'
import { get_clientid } from '@/session/clientId'
import { withTimeoutOrSignOut } from '../queues'

/** Fetches and saves the whole organisation, whatever has changed in it. */
export async function onOrganisationChanged(_: SocketPacket): Promise<void> {
  const [first, second] = await withTimeoutOrSignOut(Promise.all([get_clientid().then(id => getData(id, true)), getDataSecond(true)]))
  await refreshOrg({ ...first.data, ...second.data })
}
