/*
 * Checks which addresses count as the app's own server, which pictures may be loaded, and when an
 * address loses its host. The environment is stubbed before the module is imported dynamically,
 * because a static import would run ahead of the stubs. The last test resets the modules, so that
 * a second import sees another base address.
 */
import { expect, it, vi } from 'vitest'

vi.stubEnv('VITE_BASE_URL', 'https://im.example.com')
vi.stubEnv('VITE_SHARE_URL', 'https://share.example.com/s/')
const { isOurServer, ourPicture, withoutHost } = await import('./ours')

// Scheme, host and port must all match. What stands before an @ is user information, so the host
// there is evil.net.
it.each([
  ['https://im.example.com/x', true],
  ['https://share.example.com/', false],
  ['https://im.example.com.evil.net/x', false],
  ['https://im.example.com@evil.net/x', false],
  ['https://im.example.com:444/x', false],
  ['http://im.example.com/x', false],
  ['not an address', false],
])('knows whether %s is our server', (address, ours) => {
  expect(isOurServer(address)).toBe(ours)
})

it('loads pictures from nowhere else', () => {
  expect(['/file/a.png', '//evil.net/a.png', 'https://evil.net/a.png', 7, ''].map(ourPicture)).toEqual(['https://im.example.com/file/a.png', '', '', '', ''])
})

it('keeps what lies on a server of this network without its host, and reaches it by any name of this machine while the app itself has one', async () => {
  const whole = ['https://im.example.com/file/a.png', 'https://files.example.com/a.png', '/file/a.png']
  // The base address is https here, and only http addresses are ever shortened.
  expect(whole.map(withoutHost)).toEqual(whole)
  const pictures = ['http://127.0.0.1:8080/a.png', 'http://localhost:8080/a.png', 'http://localhost:9000/a.png', 'http://localhost.evil.net:8080/a.png', '/a.png']
  expect(pictures.map(ourPicture).filter(Boolean)).toEqual(['https://im.example.com/a.png'])
  vi.resetModules()
  vi.stubEnv('VITE_BASE_URL', 'http://localhost:8080')
  const local = await import('./ours')
  expect(['http://localhost:8080/a.png', 'http://localhost:9000/a.png'].map(local.withoutHost)).toEqual(['/a.png', 'http://localhost:9000/a.png'])
  // Both local names with port 8080 become the app's own origin. Port 9000 differs.
  expect(pictures.map(local.ourPicture)).toEqual([...Array.from({ length: 2 }, () => 'http://localhost:8080/a.png'), '', '', 'http://localhost:8080/a.png'])
})
