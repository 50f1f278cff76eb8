import { getPushClientId } from '@/platform/push'
import { getItem, setItem } from '@/store/cache'

/** The id shared by all browsers and phones without a push service */
const SHARED_CLIENT_ID = 'H5'
const TIMEOUT_MS = 3000

/** Returns the push service's id of this installation. Gives up after a timeout, so that signing in isn't delayed. */
export async function get_clientid(): Promise<string> {
  const savedId = getItem('clientid')
  if (savedId)
    return savedId
  const id = await Promise.race([
    getPushClientId().catch(() => ''),
    new Promise<string>(resolve => setTimeout(resolve, TIMEOUT_MS, '')),
  ])
  if (!id)
    return SHARED_CLIENT_ID
  setItem('clientid', id)
  return id
}
