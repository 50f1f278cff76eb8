import { siteinfo } from '@/config/siteinfo'

export type Query = Record<string, string>
/** Parameters in the URL of a page, which must be short, plain values. Pass objects as `handover` instead. */
export type PageParams = Record<string, string | number | boolean | null | undefined>

/** Decodes a percent-encoded value; returns it unchanged if its encoding is invalid. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  }
  catch {
    return text
  }
}

/** Reads and decodes the query of a URL. */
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

/** Creates the URL of a page, encoding all parameters. */
export function get_page_url(path: string, params: PageParams = {}): string {
  const pairs = Object.entries(params)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`)
  if (!pairs.length)
    return path
  return `${path}${path.includes('?') ? '&' : '?'}${pairs.join('&')}`
}

/**
 * A value in the URL of a share page. A text in `whole` is percent-encoded completely; in other values only the
 * characters are encoded that would break the URL.
 */
type ShareValue = string | number | undefined | { whole: string }

function shareValue(value: ShareValue): string {
  if (typeof value === 'object')
    return encodeURIComponent(value.whole)
  return String(value ?? '').replace(/[%&#?=+]/g, encodeURIComponent)
}

/**
 * Creates the URL of a public page that shows shared content to people without the app. QR codes contain it, too;
 * `type` tells the app what to open.
 */
export function get_h5_url(type: number, path: string, params: Record<string, ShareValue>): string {
  const pairs = Object.entries(params).map(([key, value]) => `${key}=${shareValue(value)}`)
  return `${siteinfo.html_url}${path}?t=${type}&${pairs.join('&')}`
}
