import { expect, it, vi } from 'vitest'

vi.stubEnv('VITE_BASE_URL', 'https://im.example.com')
vi.stubEnv('VITE_SHARE_URL', 'https://share.example.com/s/')
const { isOurServer, ourPicture } = await import('./ours')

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
