import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from './testing'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.end())

it('lets nobody fill the world or the disk alone, and others go on', async () => {
  const phoneOf = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token)
  const [greedy, other] = [await phoneOf(5), await phoneOf(6)]
  const write = async (phone = greedy) => (await phone.post('/message', { uid: 1, format: 0, title: '', content: '海'.repeat(199_000) })).message
  let times = 0
  while (await write() !== '操作过于频繁，请稍后再试')
    expect(times++).toBeLessThan(60)
  expect(times).toBeGreaterThan(40)
  expect((await greedy.get('/user/getUserInfo')).code).toBe(200)
  expect(await write(other)).not.toMatch('频繁')
  await other.post('/dev/clock', { ms: 3600_000 })
  expect(await write()).not.toMatch('频繁')
})
