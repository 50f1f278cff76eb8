import { siteinfo } from '@/config/siteinfo'

function originOf(address: string): string | undefined {
  try {
    return new URL(address).origin
  }
  catch {
    return undefined
  }
}

/**
 * Whether a URL belongs to our main server, which may receive the user's token. Compares parsed origins, because
 * another URL may begin alike.
 */
export function isOurServer(address: string): boolean {
  const origin = originOf(address)
  return !!origin && origin === originOf(siteinfo.baseUrl)
}

/** Removes the host from a URL on a local server, which devices reach by different names. HTTPS URLs stay complete. */
export const removeLocalHost = (address: string): string =>
  isOurServer(address) && address.startsWith('http:') ? address.slice(originOf(address)!.length) : address

/** Names by which a machine reaches itself */
const LOCALHOST = /^http:\/\/(?:localhost|127\.0\.0\.1)(?=:|$)/
const isSameMachine = (origin: string, own: string) => LOCALHOST.test(own) && LOCALHOST.test(origin) && own.replace(LOCALHOST, '') === origin.replace(LOCALHOST, '')

/** Returns the URL of a picture if it is on our servers, otherwise ''. Any other server could track who views it. */
export function trustedPictureUrl(address: unknown): string {
  if (typeof address !== 'string')
    return ''
  const url = /^\/(?!\/)/.test(address) ? siteinfo.baseUrl + address : address
  const origin = originOf(url)
  const own = originOf(siteinfo.baseUrl)
  if (origin && own && isSameMachine(origin, own))
    return own + url.slice(origin.length)
  return origin && [siteinfo.baseUrl, ...siteinfo.fileHosts].some(own => originOf(own) === origin) ? url : ''
}
