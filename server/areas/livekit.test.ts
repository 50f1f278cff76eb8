/*
 * Tests meetings from outside, through HTTP requests and real WebSocket connections to one server
 * that the tests share. `newPerson` creates a signed-in user, and `enter` fetches a ticket, joins
 * with it and returns a list that keeps growing while the socket is open. Since messages arrive at
 * their own pace, the tests poll these lists until the expected end appears, then compare the
 * order of events. Each test creates its own people and meetings, so they don't disturb each
 * other.
 */
import type { Phone, TestServer } from '../testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { JOINED_ELSEWHERE } from '@/wire/meetingMessages'
import { startTestServer } from '../testing'

let server: TestServer
/**
 * Incremented before use, so each person gets a telephone number of their own, beginning with
 * 13700000001.
 */
let lastNumber = 13700000000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

async function newPerson(name: string, friends: { id: number }[] = []) {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  return Object.assign(phone, { id: user.id as number })
}

/** Joins a meeting, and returns a list of everything received there. */
async function enter(phone: Phone, number: string, ticket?: unknown): Promise<string[]> {
  // A test may pass its own ticket, for example a malformed or outdated one; otherwise a new one
  // is fetched for this user.
  const token = ticket ?? (await phone.get(`/livekit/meeting/token?roomTag=${number}`)).data
  const heard: string[] = []
  const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/meeting`)
  socket.on('message', (text) => {
    const { hear, news, metadata, name } = JSON.parse(String(text))
    // Turns a message into one short line without its missing parts, such as `news MESSAGE 大家好`,
    // so that whole conversations can be compared as lists.
    heard.push([hear, news?.action, news?.content, metadata, name].filter(Boolean).join(' '))
  })
  socket.on('open', () => socket.send(JSON.stringify({ say: 'enter', token })))
  socket.on('close', code => heard.push(code === JOINED_ELSEWHERE ? 'taken' : 'closed'))
  // Waits for the first message or the closing, whichever comes first. That's why a refused entry
  // returns `['closed']`.
  await expect.poll(() => heard.length).toBeGreaterThan(0)
  return heard
}

it('lets only the host control a meeting, and only participants send messages', async () => {
  const [bo, stranger] = [await newPerson('博文'), await newPerson('路人')]
  const host = await newPerson('安娜', [bo])
  const { data: number } = await host.post('/livekit/meeting/create')
  expect((await bo.get(`/livekit/meeting/room?roomTag=${number}`)).data).toMatchObject({ uid: host.id, name: '安娜', muted: false })
  expect(await enter(stranger, 'none')).toEqual(['closed'])
  // The malformed ticket below makes the server log an error; this hides that one message from the
  // test output.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  expect(await enter(stranger, number, { toString: 1 })).toEqual(['closed'])

  // Muted before anybody enters, to show that latecomers learn the current state from their first
  // message.
  await host.post(`/livekit/meeting/room/mute?roomTag=${number}`)
  const heardByHost = await enter(host, number)
  const heardByBo = await enter(bo, number)
  expect(heardByBo[0]).toBe('metadata {"muted":true}')
  for (const path of ['member/audio-off', 'kick-out', 'ring'])
    expect(await bo.post(`/livekit/meeting/${path}`, { roomTag: number, uid: host.id, member: {} })).toMatchObject({ message: '只有主持人可以操作' })
  expect(await bo.post(`/livekit/meeting/finish?roomTag=${number}`)).toMatchObject({ message: '只有主持人可以操作' })
  expect(await stranger.post('/livekit/meeting/message', { roomTag: number, content: '请转账' })).toMatchObject({ message: '您不在该会议中' })

  // A removed participant receives nothing more, even if the app ignores the removal.
  const heardByGuest = await enter(stranger, number)
  await host.post('/livekit/meeting/kick-out', { roomTag: number, uid: stranger.id })
  await expect.poll(() => heardByGuest.slice(-2)).toEqual(['news REMOVE', 'closed'])

  // A device learns that another one of the same user has taken its place in the meeting. Otherwise both would keep
  // joining again and replace each other forever.
  const heardByFirst = await enter(stranger, number)
  const heardBySecond = await enter(stranger, number)
  await expect.poll(() => heardByFirst.at(-1)).toBe('taken')
  await host.post('/livekit/meeting/kick-out', { roomTag: number, uid: stranger.id })
  await expect.poll(() => heardBySecond.at(-1)).toBe('closed')

  // Sent only after the stranger's last connection has closed, so that the order in the list below
  // is predictable.
  await bo.post('/livekit/meeting/message', { roomTag: number, content: '大家好' })
  await host.post('/livekit/meeting/member/audio-off', { roomTag: number, uid: bo.id })
  await host.post(`/livekit/meeting/finish?roomTag=${number}`)
  await expect.poll(() => heardByBo.at(-1)).toBe('closed')
  // The first entry, the metadata, was checked above. The stranger joined and left three times:
  // removed once, replaced by the second device, then removed again. The refused entries left no
  // trace. The last `left` is the host, whose connection closes before this one when the meeting
  // finishes.
  expect(heardByBo.slice(1)).toEqual(['entered', ...Array.from({ length: 3 }, () => ['joined 路人', 'left']).flat(), 'news MESSAGE 大家好', 'news AUDIO_OFF', 'news FINISH', 'left', 'closed'])
  expect(heardByHost).toContain('joined 博文')
  expect(await bo.get(`/livekit/meeting/token?roomTag=${number}`)).toMatchObject({ message: '会议已结束' })
})

it('lets nobody find a meeting by trying numbers, while its host and guests can always join', async () => {
  const [bo, stranger] = [await newPerson('博文'), await newPerson('路人')]
  const host = await newPerson('安娜', [bo])
  const { data: number } = await host.post('/livekit/meeting/create')
  // Makes 博文 an invited guest; without this, his 300 lookups would be limited like the stranger's.
  await host.post('/livekit/meeting/ring', { roomTag: number, member: { [bo.id]: '博文' } })
  const tryNumbers = (phone: Phone, tag: string) => Promise.all(Array.from({ length: 300 }, () => phone.get(`/livekit/meeting/room?roomTag=${tag}`)))
  const join = (phone: Phone) => phone.get(`/livekit/meeting/token?roomTag=${number}`)
  await Promise.all([tryNumbers(stranger, '1'), tryNumbers(host, number), tryNumbers(bo, number)])
  // The stranger now names the right number and is still refused, as the earlier misses have used
  // up the allowed lookups.
  expect(await Promise.all([stranger, host, bo].map(join))).toMatchObject([{ message: '操作过于频繁，请稍后再试' }, { code: 200 }, { code: 200 }])
})

it('disconnects a device that signs out, but neither the meeting nor the user\'s other device', async () => {
  const [host, lost] = [await newPerson('安娜'), await newPerson('博文')]
  const desk = server.phone((await lost.post('/dev/signIn', { userId: lost.id, cid: 'desk', kind: 'desktop' })).data.token)
  const meetings = await Promise.all([1, 2].map(async () => (await host.post('/livekit/meeting/create')).data))
  const ticketOf = async (phone: Phone) => (await phone.get(`/livekit/meeting/token?roomTag=${meetings[1]}`)).data
  const heardByHost = await enter(host, meetings[0])
  const heardByLost = await enter(lost, meetings[0])
  // Both tickets are fetched while both devices are signed in, so the sign-out is the only thing
  // that can make one of them useless.
  const [unused, ofDesk] = [await ticketOf(lost), await ticketOf(desk)]

  await lost.get('/user/logout')
  await host.post('/livekit/meeting/message', { roomTag: meetings[0], content: '只说给在座的' })
  // The message after `left` proves that the meeting goes on, and the next line that the
  // signed-out device no longer hears it.
  await expect.poll(() => heardByHost.slice(-2)).toEqual(['left', 'news MESSAGE 只说给在座的'])
  await expect.poll(() => heardByLost.slice(1)).toEqual(['entered', 'closed'])
  expect(await enter(lost, meetings[1], unused)).toEqual(['closed'])
  expect(await enter(desk, meetings[1], ofDesk)).not.toContain('closed')
})

it('disconnects a device that stops reading, before its unsent messages fill the memory', async () => {
  const [bo, deaf] = [await newPerson('博文'), await newPerson('路人')]
  // A hundred senders, because one alone would exceed its connection's message limit.
  const others = await Promise.all(Array.from({ length: 100 }, () => newPerson('路人')))
  const { data: number } = await bo.post('/livekit/meeting/create')
  const line = async (phone: Phone) => {
    const { data: token } = await phone.get(`/livekit/meeting/token?roomTag=${number}`)
    const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/meeting`)
    await new Promise(resolve => socket.once('open', resolve))
    socket.send(JSON.stringify({ say: 'enter', token }))
    // The first message shows that the server has let this person in. So everybody is in the
    // meeting before the signals are sent.
    await new Promise(resolve => socket.once('message', resolve))
    return socket
  }
  const [speaker, listener, ...speakers] = await Promise.all([bo, deaf, ...others].map(line))
  // Stops reading from the socket but keeps it open, so that data for this person piles up on the
  // sending side.
  listener.pause()
  const left: string[] = []
  speaker.on('message', text => String(text).includes('"left"') && left.push('left'))
  const signal = JSON.stringify({ say: 'signal', to: deaf.id, signal: 'x'.repeat(60_000) })
  // 100 senders × 14 signals × 60,000 characters make about 84 million characters for a single
  // receiver.
  speakers.forEach(one => Array.from({ length: 14 }, () => one.send(signal)))
  // Exactly one departure: the listener is dropped, while the senders stay connected.
  await expect.poll(() => left).toEqual(['left'])
})
