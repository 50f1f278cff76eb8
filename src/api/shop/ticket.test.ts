/*
 * Checks with a fake `fetch` how requests to the shop obtain, share and renew their ticket, and
 * that a refused ticket doesn't sign the user out. The tests share the user store and the ticket
 * cached in the ticket module. Each one therefore sets a different token, which keeps it from
 * reusing the ticket of the test before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { number } from '@/common/schema'
import { siteinfo } from '@/config/siteinfo'
import { onAppEvent } from '@/frame/appEvents'
import { removeItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { shop } from './client'
import '@/data/testAccount'

// `useUser()` is called outside of a component here, so it needs an active Pinia first.
setActivePinia(createPinia())

it('renews an expired ticket once for all requests without signing out', async () => {
  useUser().token = 'token'
  Object.assign(siteinfo, { baseUrl: 'http://localhost', baseUrlShop: 'http://localhost/shop' })
  // `given` counts the tickets issued so far; `valid` is the number of the only ticket that the
  // shop accepts.
  let [given, valid] = [0, 1]
  vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit) => {
    if (address.includes('/shopTicket'))
      return Response.json({ code: 200, data: { ticket: `ticket${++given}`, lasts_ms: 600_000 } })
    const isValid = new Headers(headers).get('x-user-ticket') === `ticket${valid}`
    return isValid ? Response.json({ code: 0, data: 3 }) : Response.json({ code: 401 }, { status: 401 })
  })
  const refused = vi.fn()
  onAppEvent('tokenRefused', refused)
  const count = async () => (await shop({ url: '/count', reads: number, quiet: true })).data

  expect(await count()).toBe(3)
  valid = 2
  // Both requests are refused with ticket1. The first to react clears the cache and fetches
  // ticket2, and the other one joins it, so `given` ends at 2 instead of 3.
  expect(await Promise.all([count(), count()])).toEqual([3, 3])
  expect(given).toBe(2)

  // No ticket0 is ever issued, so the renewed ticket is refused as well.
  valid = 0
  await expect(count()).rejects.toThrow()
  expect(refused).not.toHaveBeenCalled()
})

it('works without tickets if the main server has none, whatever its error looks like', async () => {
  useUser().token = 'another'
  removeItem('answeredAddresses')
  vi.stubGlobal('fetch', async (address: string) =>
    address.includes('/shopTicket') ? new Response('<h1>Not Found</h1>', { status: 404 }) : Response.json({ code: 0, data: 3 }))
  expect((await shop({ url: '/count', reads: number, quiet: true })).data).toBe(3)
})

it('stays signed in when a proxy returns 404 for a known endpoint', async () => {
  const refused = vi.fn()
  onAppEvent('tokenRefused', refused)
  const notFound = () => new Response('<h1>Not Found</h1>', { status: 404 })
  // With a lifetime of 0, the renewal margin puts the expiry 30 seconds into the past. Every
  // request therefore asks for a ticket again and notices when the endpoint starts to fail.
  let ticket = () => Response.json({ code: 200, data: { ticket: 'ticket', lasts_ms: 0 } })
  vi.stubGlobal('fetch', async (address: string) => address.includes('/shopTicket') ? ticket() : Response.json({ code: 401 }, { status: 401 }))
  useUser().token = 'third'
  await expect(shop({ url: '/count', reads: number, quiet: true })).rejects.toThrow()
  // If this 404 were taken to mean that the server has no tickets, the request would go out
  // without one, and the shop's 401 would emit `tokenRefused`.
  ticket = notFound
  await expect(shop({ url: '/count', reads: number, quiet: true })).rejects.toThrow()
  expect(refused).not.toHaveBeenCalled()
})
