import type { NearbyUser } from '@/wire/near'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { DAY_MS } from '@/common/time/time'
import { startTestServer } from '../testing'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

const HOME = { lng: 116.404, lat: 39.903 }
const phoneOf = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token)

it('prevents locating somebody by many searches from different positions, even if one\'s own position is deleted each time', async () => {
  const [stranger, honest] = [await phoneOf(5), await phoneOf(6)]
  const look = async (phone = stranger, north = 0) => phone.post<NearbyUser[]>('/near/searchNearby', { lng: HOME.lng, lat: HOME.lat + north })
  await look(honest)

  let found = 0
  for (let minute = 0; minute < 10; minute++) {
    for (let step = 0; step < 20; step++) {
      await stranger.post('/near/delUserPoint')
      found += Number((await look(stranger, 0.01 * step)).code === 200)
    }
    await stranger.post('/dev/clock', { ms: 61_000 })
  }
  expect(found).toBe(30)

  // Searches from the same place aren't limited, although a phone's position varies slightly each time.
  for (let times = 0; times < 40; times++)
    expect((await look(honest, times * 1e-5)).code).toBe(200)
  await stranger.post('/dev/clock', { ms: DAY_MS })
  expect((await look()).data.find(({ id }) => id === 6)?.distance).toBe(1)
})
