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

/** The address of a picture that others have named, or nothing: any server but our own would learn who looks at it. */
export function ourPicture(address: unknown): string {
  if (typeof address !== 'string')
    return ''
  const whole = /^\/(?!\/)/.test(address) ? siteinfo.baseUrl + address : address
  const origin = originOf(whole)
  return origin && [siteinfo.baseUrl, ...siteinfo.fileHosts].some(own => originOf(own) === origin) ? whole : ''
}
