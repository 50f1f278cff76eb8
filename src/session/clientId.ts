import { pushClientId } from '@/platform/push'
import { getItem, setItem } from '@/store/cache'

/** Browsers and phones without a push service all go by this name. */
const NO_PUSH = 'H5'
const LONGEST_WAIT_MS = 3000

/** Names this installation to the server. A push service that doesn't answer holds up no sign-in. */
export async function get_clientid(): Promise<string> {
  const known = getItem('clientid')
  if (known)
    return known
  const id = await Promise.race([
    pushClientId().catch(() => ''),
    new Promise<string>(resolve => setTimeout(resolve, LONGEST_WAIT_MS, '')),
  ])
  if (!id)
    return NO_PUSH
  setItem('clientid', id)
  return id
}
