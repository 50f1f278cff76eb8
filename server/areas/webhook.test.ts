/*
 * Tests which webhooks a robot mention may call, and what they receive. A local HTTP server plays
 * the robot's program and records requests in `heard`, while `mention` creates a robot and posts a
 * message to it. The tests run in order on one test server, so robots created in group 1
 * accumulate.
 */
import type { Phone, TestServer } from '../testing'
import { createServer } from 'node:http'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { isPrivateAddress } from '../messaging/webhook'
import { startTestServer } from '../testing'

let server: TestServer
let member: Phone
/**
 * `mention` replaces this array on each call, so it holds just the requests caused by the latest
 * mention.
 */
let heard: { url?: string, headers: object, body: unknown }[]

const program = createServer(async (request, reply) => {
  const parts = await request.toArray()
  heard.push({ url: request.url, headers: request.headers, body: JSON.parse(parts.join('')) })
  // `/moved` redirects to this same server, so a followed redirect would show up as a second entry
  // in `heard`.
  reply.writeHead(request.url === '/moved' ? 302 : 200, { location: '/elsewhere' }).end('{}')
})
/**
 * Works only once `program` is listening: port 0 makes the system pick a free port.
 */
const address = (path: string) => `http://localhost:${(program.address() as { port: number }).port}${path}`

beforeAll(async () => {
  server = await startTestServer()
  await new Promise<void>(resolve => program.listen(0, 'localhost', resolve))
  member = server.phone((await server.phone().post('/dev/signIn', { userId: 2 })).data.token)
})
afterAll(async () => {
  program.close()
  await server.close()
})

async function mention(webhook: string, from = member) {
  heard = []
  const { data: robot } = await member.post('/group/robot', { groupId: 1, name: '天气', webhook })
  // The request names a different webhook, `/mine`. Hearing `/weather` instead proves that the
  // stored address is used.
  const { code } = await from.post(`/webhook/robot/${robot.id}`, { messageId: 7, content: '明天呢', webhook: address('/mine') })
  return { code, robot }
}

it('sends a mention only to the robot\'s own webhook, and without the user\'s token', async () => {
  const { code, robot } = await mention(address('/weather'))
  expect(code).toBe(200)
  expect(heard).toMatchObject([{ url: '/weather', body: { uuid: robot.uuid, messageId: 7, content: '明天呢' } }])
  expect(JSON.stringify(heard)).not.toContain(member.token)

  expect((await mention(address('/moved'))).code).toBe(500)
  // One entry means that `/moved` was called but `/elsewhere` wasn't.
  expect(heard).toHaveLength(1)
  expect((await mention('file:///etc/hosts')).code).toBe(500)
  const outsider = server.phone((await server.phone().post('/dev/signIn', { userId: 3 })).data.token)
  expect((await mention(address('/weather'), outsider)).code).toBe(500)
  expect(heard).toEqual([])
})

it('lets webhooks reach nothing under `/dev`, however the URL is written', async () => {
  const purse = async () => (await member.get('/dev/purse?userId=2')).data.points
  const before = await purse()
  // `%64` is an encoded `d`, and `/x/..` cancels out, so these spellings can lead to the same
  // route. The purse is compared as well, because an error code alone wouldn't prove that the
  // points stayed unchanged.
  for (const path of ['/dev/purse', '/%64ev/purse', '//dev/purse', '/x/../dev/purse'])
    expect([path, (await mention(`${server.origin()}${path}?userId=2&points=9999`)).code, await purse()]).toEqual([path, 500, before])
})

it('calls no private addresses in production', async () => {
  vi.stubEnv('NODE_ENV', 'production')
  for (const webhook of [address('/weather'), address('/weather').replace('localhost', '127.0.0.1'), address('/weather').replace('localhost', '[::ffff:7f00:1]')])
    expect([webhook, (await mention(webhook)).code, heard]).toEqual([webhook, 500, []])
  vi.unstubAllEnvs()
  expect(['10.1.2.3', '172.31.0.1', '169.254.169.254', '::1', 'fd00::1', '::ffff:192.168.0.1', '100.64.0.1'].filter(one => !isPrivateAddress(one))).toEqual([])
  expect(['8.8.8.8', '172.32.0.1', '2400:3200::1'].filter(isPrivateAddress)).toEqual([])
})

it('keeps a group at 20 robots', async () => {
  let message = ''
  // Group 1 already has robots from the earlier tests, so the loop runs until a request is refused
  // instead of counting to 20.
  while (!message)
    message = (await member.post('/group/robot', { groupId: 1, name: '天气' })).message
  expect(message).toBe('群机器人最多20个')
  expect((await member.get('/group/1')).data.robotList).toHaveLength(20)
})

it('stops calling a robot when its creator has left the group or was removed', async () => {
  const phones = await Promise.all([1, 2, 3].map(async userId => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token)))
  const [owner, one, other] = phones
  const { data: groupId } = await owner.post('/group', { name: '散步', idList: [2, 3] })
  const robotOf = async (phone: Phone) => (await phone.post('/group/robot', { groupId, name: '天气', webhook: address('/weather') })).data.id
  const robots = [await robotOf(one), await robotOf(other)]
  // The owner sends each mention because the owner stays in the group; a sender who has left would
  // be refused for that reason alone.
  const hears = async (robot: number) => (await owner.post(`/webhook/robot/${robot}`, { messageId: 7, content: '明天呢' })).code === 200
  expect([await hears(robots[0]), await hears(robots[1])]).toEqual([true, true])

  await one.request('DELETE', `/group/member/quit/${groupId}`)
  expect([await hears(robots[0]), await hears(robots[1])]).toEqual([false, true])
  await owner.post('/group/member/delete', { groupId, idList: [3] })
  expect(await hears(robots[1])).toBe(false)
  expect((await owner.get(`/group/${groupId}`)).data.robotList).toEqual([])
})
