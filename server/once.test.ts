/*
 * Checks `once` through real group creation on a test server: the number of groups shows how often
 * a request was carried out, whatever its answer was. The steps share one user, one starting count
 * and one clock, so their order matters.
 */
import type { TestServer } from './testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { moveClock } from './clock'
import { startTestServer } from './testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.end())

it('answers a repeated request by its first success, and tries anew after a refusal', async () => {
  const { data } = await server.phone().post('/dev/user', { telephone: '13700000001', friends: [2, 3] })
  const me = server.phone(data.token)
  const count = async () => (await me.get('/account/data/second')).data.groupList.length
  const before = await count()
  const create = (number: string, name: string) => me.post(`/group?requestId=${number}`, { name, idList: [2, 3] })
  await create('a', '散步')
  await create('a', '散步')
  expect(await count()).toBe(before + 1)
  await me.post('/dev/fault', { path: '/group', mode: 'lose' })
  await expect(create('b', '爬山')).rejects.toThrow()
  expect((await create('b', '爬山')).code).toBe(200)
  // Both calls under 'b' together add one group, although the first one failed for the caller.
  expect(await count()).toBe(before + 2)

  expect((await create('d', '')).code).toBe(500)
  expect((await create('d', '晨跑')).code).toBe(200)
  // Sixteen minutes exceed the fifteen for which an answer is kept, so 'a' creates a group again:
  // two for 'a', one each for 'b' and 'd'.
  moveClock(16 * 60_000)
  await create('a', '散步')
  expect(await count()).toBe(before + 4)
})
