import { siteinfo } from './siteinfo'

const origins = new Set([siteinfo.baseUrl, siteinfo.baseUrlShop, siteinfo.html_url].filter(Boolean).map(url => new URL(url).origin))

function originOf(url: string): string {
  try {
    return new URL(url).origin
  }
  catch {
    return ''
  }
}

/** The address when it leads to our own servers or into this app, else nothing: others would learn who looks at what. */
export function ourAddress(url = ''): string {
  const isHere = url.startsWith('blob:') || (url.startsWith('/') && !url.startsWith('//'))
  return isHere || origins.has(originOf(url)) ? url : ''
}
