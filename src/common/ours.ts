import { siteinfo } from '@/config/siteinfo'

function originOf(address: string): string | undefined {
  try {
    return new URL(address).origin
  }
  catch {
    return undefined
  }
}

/** Only our main server may learn who the user is. Addresses are compared as they are read: one that begins like ours may be another's. */
export function isOurServer(address: string): boolean {
  const origin = originOf(address)
  return !!origin && origin === originOf(siteinfo.baseUrl)
}

/**
 * As it is kept and sent. A server in somebody's own network goes by several names: what lies there has no host. One that
 * speaks https has a single name, and whatever else reads the address may need it.
 */
export const withoutHost = (address: string): string =>
  isOurServer(address) && address.startsWith('http:') ? address.slice(originOf(address)!.length) : address

/** Two people on one machine call its server by two names. */
const LOCAL = /^http:\/\/(?:localhost|127\.0\.0\.1)(?=:|$)/
const isSameMachine = (origin: string, own: string) => LOCAL.test(own) && LOCAL.test(origin) && own.replace(LOCAL, '') === origin.replace(LOCAL, '')

/** The address of a picture that others have named, or nothing: any server but our own would learn who looks at it. */
export function ourPicture(address: unknown): string {
  if (typeof address !== 'string')
    return ''
  const whole = /^\/(?!\/)/.test(address) ? siteinfo.baseUrl + address : address
  const origin = originOf(whole)
  const own = originOf(siteinfo.baseUrl)
  if (origin && own && isSameMachine(origin, own))
    return own + whole.slice(origin.length)
  return origin && [siteinfo.baseUrl, ...siteinfo.fileHosts].some(own => originOf(own) === origin) ? whole : ''
}
