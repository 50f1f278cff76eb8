/*
 * Checks the development endpoints against a server that is started once for all tests, so they
 * share its users, faults and recorded requests. The tests reach it over HTTP, mostly through a
 * simulated phone. The last test resets the server's data, so a test that needs earlier changes
 * can't follow it.
 */
import type { TestServer } from '../testing'
import { get } from 'node:http'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

it('simulates each fault as often as requested, only on its path', async () => {
  const phone = server.phone()
  const version = () => phone.get('/app/getAppVersion')
  // Unless `fields` say otherwise, a fault applies once, to paths below `/app`.
  const fault = (fields: object) => phone.post('/dev/fault', { path: '/app', times: 1, ...fields })

  await fault({ mode: 'refuse', code: 500, message: '余额不足', times: 2 })
  // A request to another path must not use up the fault: of the next three calls, two are refused
  // and the third succeeds.
  expect((await phone.get('/user/id/+8613800000001')).code).toBe(200)
  expect([await version(), await version(), await version()]).toMatchObject([{ message: '余额不足' }, { code: 500 }, { code: 200 }])

  await fault({ mode: 'refuse', code: 401 })
  expect(await version()).toMatchObject({ status: 401, code: 401 })

  await fault({ mode: 'drop' })
  await expect(version()).rejects.toThrow()

  await fault({ mode: 'slow', ms: 300 })
  const start = performance.now()
  expect((await version()).code).toBe(200)
  // Allows 10 ms less than the 300 requested, because timers and this clock can differ slightly.
  expect(performance.now() - start).toBeGreaterThan(290)
})

it('loses a response without a body', async () => {
  const phone = server.phone()
  const file = `${server.origin()}/file/album/sea.mp4`
  const etag = (await fetch(file, { method: 'HEAD' })).headers.get('etag')!
  await phone.post('/dev/fault', { path: '/file', mode: 'lose', times: 2 })
  // Answers to HEAD and 304 answers carry no body. Either request may fail here, so both outcomes
  // are ignored; the next line shows that the server still answers.
  await Promise.allSettled([fetch(file, { method: 'HEAD' }), fetch(file, { headers: { 'if-none-match': etag } })])
  expect((await phone.get('/app/getAppVersion')).code).toBe(200)
})

it('opens the panel only to pages and programs on this machine', async () => {
  const { port } = new URL(server.origin())
  // The headers of a case come last, so they can replace the default `host`. `resume` discards the
  // body, which nobody reads.
  const status = (path: string, headers: object) => new Promise((resolve) => {
    get({ port, host: 'localhost', path, headers: { host: `localhost:${port}`, ...headers } }, reply => resolve(reply.resume().statusCode))
  })
  // `%64` is an encoded "d", so that path also means `/dev/people`. Another site may link to the
  // panel as a document, but not embed it.
  const cases: [string, object, number][] = [
    ['/dev/people', {}, 200],
    ['/dev/people', { 'origin': `http://localhost:${port}`, 'sec-fetch-site': 'same-origin' }, 200],
    ['/dev/people', { host: 'rebound.example' }, 403],
    ['/dev/people', { 'x-forwarded-for': '203.0.113.7' }, 403],
    ['/%64ev/people', { host: 'rebound.example' }, 403],
    ['/dev/people', { origin: 'http://localhost:3000' }, 403],
    ['/dev/people', { 'sec-fetch-site': 'cross-site' }, 403],
    ['/dev', { 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'document' }, 200],
    ['/dev', { 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'iframe' }, 403],
  ]
  // Path and headers are compared too, so that a failure shows which case it was.
  for (const [path, headers, expected] of cases)
    expect([path, headers, await status(path, headers)]).toEqual([path, headers, expected])
})

it('creates users with friends, lists requests, and restores the seeded data', async () => {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: '13700000001', password: 'abcd1234', name: '小满', friends: [1, 5] })
  phone.token = token
  const { friendList } = (await phone.get('/account/data?clientId=H5')).data
  expect(friendList.map(({ id }: { id: number }) => id)).toEqual([1, 5])
  expect((await phone.get('/dev/requests?path=/account')).data).toMatchObject([{ method: 'GET', path: '/account/data', query: { clientId: 'H5' } }])
  expect((await phone.signIn('+8613700000001', 'abcd1234')).data.id).toBe(user.id)

  // A restart keeps the user and the session, while a reset removes both.
  await server.restart()
  expect((await phone.get('/user/getUserInfo')).data.name).toBe('小满')
  await phone.post('/dev/reset')
  expect((await phone.get('/user/getUserInfo')).status).toBe(401)
  expect((await phone.get('/user/id/+8613700000001')).message).toBe('无法显示该账号的头像')
})
