import { navito } from '@/frame/core'

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i
const IS_WEB_URL = /^https?:\/\//i

/** Opens a page named by an official account. Only pages of the app and the web are allowed, no other URL schemes. */
export function openOfficialUrl(address: string | null | undefined): void {
  if (address && (!HAS_SCHEME.test(address) || IS_WEB_URL.test(address)))
    navito(address)
}
