import { expect, it, vi } from 'vitest'

it('finds everything where the server is, though a phone\'s pages come from the phone', async () => {
  vi.stubGlobal('location', { origin: 'https://localhost' })
  vi.stubEnv('VITE_BASE_URL', 'https://mivora.example/')
  const { siteinfo } = await import('./siteinfo')
  expect(siteinfo).toMatchObject({
    baseUrl: 'https://mivora.example',
    im_host: 'wss://mivora.example/im',
    baseUrlShop: 'https://mivora.example/shop',
    html_url: 'https://mivora.example/share/',
    downloadUrl: 'https://mivora.example/download',
  })
  expect(JSON.stringify(siteinfo)).not.toContain('localhost')
})
