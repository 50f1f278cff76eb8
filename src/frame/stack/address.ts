import { siteinfo } from '@/config/siteinfo'

export type Query = Record<string, string>
/** What a page is opened with: short plain values. Whole records are handed over in memory. */
export type PageParams = Record<string, string | number | boolean | null | undefined>

/** A stray "%" stays what it is. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  }
  catch {
    return text
  }
}

/** The query of an address, each value decoded once. */
export function get_url_obj(text: string): Query {
  const query = text.includes('?') ? text.split('?')[1] : text
  const found: Query = {}
  for (const pair of query.split('&')) {
    const [key, value = ''] = pair.split('=')
    if (key)
      found[decode(key)] = decode(value)
  }
  return found
}

/** A page's address with its values, each encoded once. */
export function get_page_url(path: string, params: PageParams = {}): string {
  const pairs = Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
  if (!pairs.length)
    return path
  return `${path}${path.includes('?') ? '&' : '?'}${pairs.join('&')}`
}

/** `whole` values are percent-encoded as a whole; of the others only what would break the address is. */
type ShareValue = string | number | undefined | { whole: string }

function shareValue(value: ShareValue): string {
  if (typeof value === 'object')
    return encodeURIComponent(value.whole)
  return String(value ?? '').replace(/[%&#?=+]/g, encodeURIComponent)
}

/** The address of a share page, as the posters print it. */
export function get_h5_url(type: number, path: string, params: Record<string, ShareValue>): string {
  const pairs = Object.entries(params).map(([key, value]) => `${key}=${shareValue(value)}`)
  return `${siteinfo.html_url}${path}?t=${type}&${pairs.join('&')}`
}
