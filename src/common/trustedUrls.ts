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
 * Whether a URL belongs to our main server, which may receive the user's token. Compares parsed origins, because the
 * URL of another server may begin with the same characters.
 */
export function isOurServer(address: string): boolean {
  const origin = originOf(address)
  return !!origin && origin === originOf(siteinfo.baseUrl)
}

/**
 * Removes the host from a URL on our server if that is a local one, because each device reaches it by another name.
 * HTTPS URLs stay complete.
 */
export const removeLocalServerHost = (address: string): string =>
  isOurServer(address) && address.startsWith('http:') ? address.slice(originOf(address)!.length) : address

/** Origins on this machine: "localhost" and "127.0.0.1" mean the same */
const LOCALHOST = /^http:\/\/(?:localhost|127\.0\.0\.1)(?=:|$)/
const isSameMachine = (origin: string, ownOrigin: string) => LOCALHOST.test(ownOrigin) && LOCALHOST.test(origin) && ownOrigin.replace(LOCALHOST, '') === origin.replace(LOCALHOST, '')

/**
 * Returns the complete URL of a picture if it is on our servers, otherwise ''. Any other server could track who views
 * it.
 */
export function trustedPictureUrl(address: unknown): string {
  if (typeof address !== 'string')
    return ''
  const url = /^\/(?!\/)/.test(address) ? siteinfo.baseUrl + address : address
  const origin = originOf(url)
  const ownOrigin = originOf(siteinfo.baseUrl)
  if (origin && ownOrigin && isSameMachine(origin, ownOrigin))
    return ownOrigin + url.slice(origin.length)
  return origin && [siteinfo.baseUrl, ...siteinfo.fileHosts].some(server => originOf(server) === origin) ? url : ''
}
