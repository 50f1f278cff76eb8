import { navito } from '@/frame/core'

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i
const IS_WEB_URL = /^https?:\/\//i

/**
 * Opens a link of an official account: a page of the app or a website. Ignores all other URL schemes, which could open
 * other apps.
 */
export function openOfficialUrl(address: string | null | undefined): void {
  if (address && (!HAS_SCHEME.test(address) || IS_WEB_URL.test(address)))
    navito(address)
}
