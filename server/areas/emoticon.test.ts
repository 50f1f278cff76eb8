/*
 * Runs against one live test server and checks that adding an emoticon pack takes effect once per
 * user, and that an unknown pack is refused.
 */
import type { TestServer } from '../testing'
import type { EmoticonPackage } from '@/wire/account'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

it('adds an emoticon pack once, for all devices of the user', async () => {
  const phone = server.phone((await server.phone().post('/dev/signIn', { userId: 1 })).data.token)
  const own = async (): Promise<EmoticonPackage[]> => (await phone.get('/account/data/second')).data.emoticonList
  const { data: shop } = await phone.get<EmoticonPackage[]>('/emoticon/mall/list/0')
  // Pack 1 is skipped because the user has it from the start, as the next assertion shows.
  const fresh = shop.find(({ id }) => id !== 1)!
  expect((await own()).map(({ id }) => id)).toEqual([1])

  await phone.post(`/emoticon/${fresh.id}`)
  // Repeats the same request on purpose: the list below must still contain the new pack just once.
  await phone.post(`/emoticon/${fresh.id}`)
  const { data: pictures } = await phone.get(`/emoticon/item/list/${fresh.id}`)
  expect(pictures).toHaveLength(10)
  expect((await own()).map(({ id, itemList }) => [id, itemList?.length])).toEqual([[1, 10], [fresh.id, 10]])
  expect((await phone.post('/emoticon/99')).message).toBe('表情包不存在')
})
