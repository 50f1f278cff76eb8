/*
 * Checks the URL helpers, `page` and the launch link reader against tables of inputs and exact
 * results, including malformed ones. URLs are built and read back, so encoding and decoding must
 * match.
 */
import { expect, it } from 'vitest'
import { siteinfo } from '@/config/siteinfo'
import { page } from '../core'
import { parseLaunchLinkJson } from '../outside/launchLink'
import { get_h5_url, get_page_url, get_url_obj } from './urls'

// Without a `?`, the whole text counts as the query. Text after a second `=` is dropped, and a
// value with invalid encoding, such as `100%`, stays as it is.
it.each([
  ['a?x=1&y=%E4%BD%A0&z', { x: '1', y: '你', z: '' }],
  ['x=1=2', { x: '1' }],
  ['?a=1&&b=2', { a: '1', b: '2' }],
  ['a?x=100%&y=%zz', { x: '100%', y: '%zz' }],
  ['', {}],
])('reads the query of %j', (text, query) => {
  expect(get_url_obj(text)).toEqual(query)
})

it('creates share URLs without encoding values twice', () => {
  const url = get_h5_url(8, 'pages/index/hotel', { sc: 'A&B', sn: { whole: '你 好' }, sa: '降50%20元' })
  // In `sa`, only the `%` is encoded: `%20` becomes `%2520`, which one decoding turns back into
  // `%20`.
  expect(url).toBe(`${siteinfo.html_url}pages/index/hotel?t=8&sc=A%26B&sn=%E4%BD%A0%20%E5%A5%BD&sa=降50%2520元`)
  expect(get_url_obj(url)).toEqual({ t: '8', sc: 'A&B', sn: '你 好', sa: '降50%20元' })
})

it.each([
  ['search/addfriend', {}, '/pages/search/addfriend'],
  ['/pages/x?y=1', { z: 'a&b' }, '/pages/x?y=1&z=a%26b'],
  ['https://example.com/a?b=1', {}, get_page_url('/pages/web/index', { url: 'https://example.com/a?b=1' })],
  ['javascript:alert(1)', {}, ''],
  ['#', {}, ''],
])('creates the URL for %j', (path, params, url) => {
  expect(page(path, params)).toBe(url)
})

it.each([
  ['kvtim://{"t":0,"i":5}', { t: 0, i: 5 }],
  [`kvtim://${encodeURIComponent('{"t":1,"i":"50%"}')}`, { t: 1, i: '50%' }],
  ['kvtim://open', undefined],
  ['kvtim://%', undefined],
  ['https://example.com', undefined],
])('reads the launch link %j', (text, record) => {
  expect(parseLaunchLinkJson(text)).toEqual(record)
})
