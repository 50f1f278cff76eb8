import { getPushClientId } from '@/platform/push'
import { getItem, setItem } from '@/store/cache'

/** The client id of all browsers, and of phones that don't return their own id in time */
const SHARED_CLIENT_ID = 'H5'
const TIMEOUT_MS = 3000

/**
 * Returns the id by which the server knows this device. In browsers, or if a phone doesn't return its id in time,
 * returns `SHARED_CLIENT_ID`, so that signing in isn't delayed.
 */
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
