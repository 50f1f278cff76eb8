/*
 * Checks which addresses count as our own, first with an HTTPS base URL, then with a local one.
 * The module is imported dynamically, because a static import would run before the environment is
 * stubbed.
 */
import { expect, it, vi } from 'vitest'

vi.stubEnv('VITE_BASE_URL', 'https://im.example.com')
vi.stubEnv('VITE_SHARE_URL', 'https://share.example.com/s/')
const { isOurServer, trustedPictureUrl, removeLocalServerHost } = await import('./trustedUrls')

// Scheme, host and port must all be equal. In the fourth case, the part before `@` is user info,
// and the host is what follows.
it.each([
  ['https://im.example.com/x', true],
  ['https://share.example.com/', false],
  ['https://im.example.com.evil.net/x', false],
  ['https://im.example.com@evil.net/x', false],
  ['https://im.example.com:444/x', false],
  ['http://im.example.com/x', false],
  ['not an address', false],
])('recognises whether %s is our server', (address, ours) => {
  expect(isOurServer(address)).toBe(ours)
})

it('rejects pictures from other servers', () => {
  // The address with two slashes gets no base URL prepended and can't be parsed alone, so it
  // yields ''.
  expect(['/file/a.png', '//evil.net/a.png', 'https://evil.net/a.png', 7, ''].map(trustedPictureUrl)).toEqual(['https://im.example.com/file/a.png', '', '', '', ''])
})

it('removes the host of local servers and accepts all their names', async () => {
  const whole = ['https://im.example.com/file/a.png', 'https://files.example.com/a.png', '/file/a.png']
  expect(whole.map(removeLocalServerHost)).toEqual(whole)
  const pictures = ['http://127.0.0.1:8080/a.png', 'http://localhost:8080/a.png', 'http://localhost:9000/a.png', 'http://localhost.evil.net:8080/a.png', '/a.png']
  expect(pictures.map(trustedPictureUrl).filter(Boolean)).toEqual(['https://im.example.com/a.png'])
  // Without this reset, the next import would return the module already loaded with the HTTPS base
  // URL.
  vi.resetModules()
  vi.stubEnv('VITE_BASE_URL', 'http://localhost:8080')
  const local = await import('./trustedUrls')
  expect(['http://localhost:8080/a.png', 'http://localhost:9000/a.png'].map(local.removeLocalServerHost)).toEqual(['/a.png', 'http://localhost:9000/a.png'])
  // Both local names on port 8080 become the configured one; another port or a longer host name
  // yields ''.
  expect(pictures.map(local.trustedPictureUrl)).toEqual([...Array.from({ length: 2 }, () => 'http://localhost:8080/a.png'), '', '', 'http://localhost:8080/a.png'])
})
