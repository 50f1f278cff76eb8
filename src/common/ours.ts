import { siteinfo } from '@/config/siteinfo'

function originOf(address: string): string | undefined {
  try {
    return new URL(address).origin
  }
  catch {
    return undefined
  }
}

/** The address of a picture that others have named, or nothing: any server but our own would learn who looks at it. */
export function ourPicture(address: unknown): string {
  const origin = typeof address === 'string' && originOf(address)
  const isOurs = origin && [siteinfo.baseUrl, ...siteinfo.fileHosts].some(own => originOf(own) === origin)
  return isOurs ? address as string : ''
}
