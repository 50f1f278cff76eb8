/*
 * Checks through a running server that requests with a repeated `requestId` take effect once. Both
 * tests share that server and its journal, so they sign in with different telephone numbers and
 * compare counts with a value taken beforehand.
 */
import type { TestServer } from '../testing'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { advanceClock } from '../clock'
import { startTestServer } from '../testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

const journal = () => readFileSync(join(server.world, 'journal.jsonl'), 'utf8').split('\n').filter(line => line.startsWith('["answers"'))

it('answers a retry with the first success, for days and after a restart, but runs it again after a refusal', async () => {
  const { data } = await server.phone().post('/dev/user', { telephone: '13700000001', friends: [2, 3] })
  const me = server.phone(data.token)
  const count = async () => (await me.get('/account/data/second')).data.groupList.length
  const before = await count()
  const create = (number: string, name: string) => me.post(`/group?requestId=${number}`, { name, idList: [2, 3] })
  const first = await create('a', '散步')
  expect(await create('a', '散步')).toEqual(first)
  // The group is created but the response gets lost, so the retry must return the stored one. The
  // count then rises by two, for `a` and `b`.
  await me.post('/dev/fault', { path: '/group', mode: 'lose' })
  await expect(create('b', '爬山')).rejects.toThrow()
  expect((await create('b', '爬山')).code).toBe(200)
  expect(await count()).toBe(before + 2)

  // A refusal isn't stored, so the same id works once the name is valid.
  expect((await create('d', '')).code).toBe(500)
  expect((await create('d', '晨跑')).code).toBe(200)
  advanceClock(3 * 24 * 3600_000)
  await server.restart()
  expect(await create('a', '散步')).toEqual(first)
  expect(await count()).toBe(before + 3)
})

it('stores only a few responses of each kind, and no readable token', async () => {
  const { data } = await server.phone().post('/dev/user', { telephone: '13700000002', friends: [2] })
  const me = server.phone(data.token)
  // The journal also has entries from the first test, so only growth counts.
  const known = journal().length
  for (let at = 0; at < 30; at++)
    await me.get(`/user/getUserInfo?requestId=read${at}`)
  await me.post(`/userGreet/delGreetList?requestId=set`)
  expect(journal()).toHaveLength(known)

  const collect = (number: string) => me.post(`/note/copy?requestId=${number}`, { format: 0, content: '记住', extra: '' })
  for (let at = 0; at < 30; at++)
    await collect(`note${at}`)
  const ids = journal().slice(known).map(line => JSON.parse(line)[1])
  // Entries with a number are deletions: 30 responses were stored and 20 are kept per user and
  // endpoint, which leaves 10.
  expect(ids.filter(change => typeof change === 'number')).toHaveLength(10)
  // A retry runs again if its stored response was deleted in favour of newer ones.
  const count = async () => (await me.get('/note/list')).data.length
  // `note10` to `note29` are still stored, so this retry adds nothing, while `note0` runs again
  // and makes 31.
  await collect('note29')
  expect(await count()).toBe(30)
  await collect('note0')
  expect(await count()).toBe(31)

  const code = await server.phone().requestCode('/code/login/', '+8613700000002')
  const signIn = () => server.phone().post('/user/loginByCode?requestId=secret', { telephone: '+8613700000002', code, cid: 'H5' })
  const { token } = await signIn()
  expect((await signIn()).token).toBe(token)
  // The response with the token is in the journal, but encrypted.
  expect(readFileSync(join(server.world, 'journal.jsonl'), 'utf8')).not.toContain(token)
})
