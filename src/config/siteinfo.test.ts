import { expect, it, vi } from 'vitest'

it('uses the main server for everything else when the pages are installed on the phone', async () => {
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
