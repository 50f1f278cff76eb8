import { navito } from '@/frame/core'

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i
const OF_THE_WEB = /^https?:\/\//i

/** Opens what an account names: a page of the app or of the web, and nothing else that an address can start. */
export function openTarget(address: string | null | undefined): void {
  if (address && (!HAS_SCHEME.test(address) || OF_THE_WEB.test(address)))
    navito(address)
}
