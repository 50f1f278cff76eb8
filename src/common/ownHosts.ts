import { siteinfo } from '@/config/siteinfo'

const origins = new Set([siteinfo.baseUrl, siteinfo.html_url, siteinfo.baseUrlShop].flatMap(url => URL.canParse(url) ? [new URL(url).origin] : []))

/** Addresses are compared as they are read: one that only begins like ours is another's. */
export function isOurs(address: string): boolean {
  return URL.canParse(address) && origins.has(new URL(address).origin)
}

/** A picture that others name by its address; one from elsewhere would tell its owner who looks at it and when. */
export function ownPicture(address: unknown): string {
  if (typeof address !== 'string' || !address)
    return ''
  const whole = address.startsWith('/') && !address.startsWith('//') ? siteinfo.baseUrl + address : address
  return isOurs(whole) ? whole : ''
}
