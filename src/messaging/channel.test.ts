import type { Phone, TestServer } from '../../server/testing'
import type { App } from './testing'
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { MOMENT_TYPE, VISIBLE_TO_FRIENDS } from '@/wire/moment'
import { Device, startLocalServerForApps } from './testing'

const fetchNow = fetch
let server: TestServer
let lastNumber = 13700000000

beforeAll(async () => {
  server = await startLocalServerForApps()
})
afterEach(() => void vi.stubGlobal('fetch', fetchNow))
afterAll(() => server.close())

interface Person {
  id: number
  /** Sends a request as this user, from the device that runs the app */
  phone: Phone
  device: Device
}

async function newPerson(name: string, friends: Person[] = []): Promise<Person> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  return { id: user.id, phone, device: new Device(user, token) }
}

/** Resolves when all packets waiting for the user are confirmed and stored. */
async function upToDate(person: Person, app: App) {
  await vi.waitFor(async () => {
    const { data: { until } } = await person.phone.get('/message/lookup/offlineNew')
    expect(until).toBe(0)
  }, 5000)
  // Events wait until the backlog has been handled.
  await app.catchUp().catch(() => {})
  await app.waitUntilIdle()
}

const lines = async ({ db }: App, type: string, peer: number) =>
  (await db.all<{ content: string }>('SELECT content FROM Messages WHERE type = ? AND ? IN (sender, receiver) ORDER BY timestamp, id', [type, peer])).map(({ content }) => content)

const chat = (app: App, type: 'chat' | 'group', peer: number) => app.GetCurrentReply(peer, type === 'group' ? 3 : 0)

it('stores a backlog as if its packets had arrived live', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const stranger = await newPerson('路人')
  const { data: group } = await friend.phone.post('/group', { name: '旧名', idList: [me.id] })
  let time = Date.now()
  const send = (packet: object) => me.phone.post('/dev/packet', { userId: me.id, packet: { sender: friend.id, receiver: me.id, format: 0, title: '', timestamp: ++time, ...packet } })

  await send({ id: 501, action: '0', content: '撤回我' })
  await send({ id: 502, action: '0', content: '留着我', title: '{broken' })
  await send({ action: '101', content: 501 })
  await send({ action: '101', content: '502', sender: stranger.id })
  await send({ id: 503, action: '109', content: '我在电脑上写的', sender: me.id, extra: friend.id })
  await send({ action: '110' })
  await send({ id: 504, action: '200', content: '谁也没关注', sender: 999 })
  await send({ id: 505, action: '901', state: 0, content: '' })
  await send({ id: 506, action: '911', content: '响铃' })
  await send({ action: '311', sender: group, content: '不是记录' })
  await send({ action: '304', sender: group, content: '新名\n\n系统通知', title: '{"name":"小白"}' })
  await send({ action: '305', sender: group, content: '\n'.repeat(100_000), title: '{"name":"小白"}' })
  await send({ action: '304', sender: group, content: '更新的名', title: '{"name":"小白"}' })
  await send({ id: 507, action: '3', sender: group, extra: friend.id, content: '再见', title: '{"name":"小白"}' })
  await send({ action: '301', sender: group, title: '{"name":"小白"}' })

  const app = await me.device.start()
  await upToDate(me, app)
  expect(await lines(app, 'chat', friend.id)).toEqual(['撤回了一条消息', '留着我', '我在电脑上写的', '{"text":"未接电话","type":"video"}'])
  expect(await chat(app, 'chat', friend.id)).toMatchObject({ badge: 3, name: '小白' })
  expect(await chat(app, 'group', group)).toMatchObject({ name: '更新的名', remove: 1 })
  expect((await lines(app, 'group', group)).slice(-2)).toEqual(['再见', '小白将您移出群聊'])
  expect(await lines(app, 'group', group)).toContain('小白将群名称修改为新名 系统通知')
  expect((await lines(app, 'group', group)).every(({ length }) => length < 3000)).toBe(true)
  expect(await app.db.all('SELECT id FROM Messages WHERE messageId IN (504, 506)')).toEqual([])
  expect(me.device.read('blacklistedList')).toEqual({ owner: me.id, value: [friend.id] })
  const confirmations = (await me.phone.get('/dev/requests?path=/message/receive')).data
  expect(confirmations.map(({ path }: { path: string }) => path)).toEqual(['/message/receive/all'])
})

it('never shows a message that was recalled later in the backlog', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const stranger = await newPerson('路人')
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  const app = await me.device.start()
  await upToDate(me, app)
  const { storeMessagesAndUpdateChats } = await import('@/data/messages/receive')
  const { tryToHandlePackets } = await import('./handling/tryToHandlePackets')
  const seen: Promise<unknown>[] = []
  app.onAppEvent('updateMessageList', () => seen.push(app.db.all(`SELECT content FROM Messages WHERE messageId IN (601, 602, 603) ORDER BY messageId`)))
  const packet = { receiver: me.id, format: 0, title: '', timestamp: Date.now() }
  const written = [
    { ...packet, id: 601, action: '0', sender: friend.id, content: '秘密' },
    { ...packet, id: 602, action: '3', sender: group, extra: friend.id, content: '@我 秘密' },
    { ...packet, id: 603, action: '0', sender: friend.id, content: '留着我' },
  ]
  const recalls = [
    { ...packet, id: 604, action: '101', sender: friend.id, content: '601' },
    { ...packet, id: 605, action: '101', sender: stranger.id, content: '603' },
  ]
  await tryToHandlePackets([...written, ...recalls], [{ ...packet, id: 606, action: '310', sender: group, content: '602' }])
  const rows = ['撤回了一条消息', '撤回了一条消息', '留着我'].map(content => ({ content }))
  expect(await Promise.all(seen)).toEqual(seen.map(() => rows))
  expect(seen.length).toBeGreaterThan(0)
  expect(await chat(app, 'group', group)).toMatchObject({ symbols: '' })
  await storeMessagesAndUpdateChats(written)
  expect(await lines(app, 'chat', friend.id)).toEqual(['撤回了一条消息', '留着我'])
})

it('syncs friendships and groups on all sides', async () => {
  const [owner, member, third] = [await newPerson('群主'), await newPerson('成员'), await newPerson('新人')]
  const apps = [await owner.device.start(), await member.device.start()] as const
  const settled = () => Promise.all([upToDate(owner, apps[0]), upToDate(member, apps[1])])

  await member.phone.post('/friend/apply/0', { id: owner.id, message: '我是成员' })
  await settled()
  await vi.waitFor(() => expect(apps[0].root.book_num).toBe(1))
  await owner.phone.post('/friend/accept', { uid: member.id, alias: '' })
  await settled()
  const greeting = '我通过了你的朋友验证请求，现在我们可以开始聊天了'
  expect(await lines(apps[0], 'chat', member.id)).toEqual([greeting])
  expect(await lines(apps[1], 'chat', owner.id)).toEqual([greeting])
  await vi.waitFor(() => expect([apps[0].root.book_num, apps[0].root.index_num, apps[1].root.index_num]).toEqual([0, 0, 1]))

  const { data: group } = await owner.phone.post('/group', { name: '读书会', idList: [member.id] })
  await owner.phone.request('PATCH', `/group/${group}/name?name=${encodeURIComponent('爬山队')}`)
  await settled()
  expect(await chat(apps[1], 'group', group)).toMatchObject({ name: '爬山队', badge: 2 })
  expect(await lines(apps[1], 'group', group)).toEqual(['群主邀请您加入群聊', '群主将群名称修改为爬山队'])

  const { mark } = (await owner.phone.get(`/group/${group}`)).data
  await third.phone.post('/group/codeInviteUser', { groupId: group, idList: [third.id], inviteId: owner.id, mark })
  await owner.phone.post('/group/updateManage', { groupId: group, type: 0, manageList: [member.id] })
  await owner.phone.post('/message/group', { groupId: group, content: '大家好', format: 0 })
  await owner.phone.post('/group/member/delete', { groupId: group, idList: [member.id] })
  await settled()
  expect((await lines(apps[1], 'group', group)).slice(2)).toEqual(['新人通过分享加入群聊', '您被设为管理员', '大家好', '群主将您移出群聊'])
  expect(await chat(apps[1], 'group', group)).toMatchObject({ remove: 1 })

  await owner.phone.request('DELETE', `/friend/${member.id}`)
  await settled()
  expect(await chat(apps[1], 'chat', owner.id)).toMatchObject({ remove: 1 })
})

it('retries packets that the server refuses to confirm or that fail', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  await me.phone.post('/dev/fault', { path: '/message/receive/1', mode: 'refuse', code: 500, message: '请稍后' })
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await vi.waitFor(() => expect(app.overlays.hint.text).toBe('请稍后'))
  expect(await lines(app, 'chat', friend.id)).toEqual([])
  app.connection.reconnect()
  await upToDate(me, app)
  expect(await lines(app, 'chat', friend.id)).toEqual(['在吗'])

  // A redelivered packet must not overwrite a newer change that has arrived meanwhile.
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  await upToDate(me, app)
  await me.phone.post('/dev/fault', { path: '/message/receive/1', mode: 'refuse', code: 500, message: '再等等' })
  await friend.phone.request('PATCH', `/group/${group}/name?name=older`)
  await vi.waitFor(() => expect(app.overlays.hint.text).toBe('再等等'))
  await friend.phone.request('PATCH', `/group/${group}/name?name=newest`)
  await upToDate(me, app)
  expect(await chat(app, 'group', group)).toMatchObject({ name: 'newest' })

  const stranger = await newPerson('路人')
  await me.phone.post('/dev/fault', { path: `/user/${stranger.id}`, mode: 'drop' })
  await stranger.phone.post('/friend/apply/0', { id: me.id, message: '你好' })
  await upToDate(me, app)
  expect(app.root.book_num).toBe(0)
  app.emitAppEvent('appShow')
  await vi.waitFor(() => expect(app.root.book_num).toBe(1))
})

it('stores everything although the server has a passing fault at the start', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  app.kill()
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await me.phone.post('/dev/fault', { path: '/message/lookup/offlineNew', mode: 'refuse', code: 500, times: 2 })
  await me.phone.post('/dev/fault', { path: `/group/${group}`, mode: 'refuse', code: 500 })

  const again = await me.device.start()
  await vi.waitFor(async () => expect([await lines(again, 'chat', friend.id), await lines(again, 'group', group)]).toEqual([['在吗'], ['小白邀请您加入群聊']]), 10_000)
  expect(again.overlays.hint.text).toBe('')

  const notices = () => again.db.all('SELECT unread FROM MomentRecords')
  await me.phone.post('/dev/fault', { path: '/moment/', mode: 'refuse', code: 500 })
  await friend.phone.post('/moment', { type: MOMENT_TYPE.text, text: '早安', metadata: '{}', visibleType: VISIBLE_TO_FRIENDS })
  await vi.waitFor(async () => expect(await notices()).toEqual([{ unread: 1 }]))
  await again.db.run('UPDATE MomentRecords SET unread = 0')
  again.emitAppEvent('appShow')
  await vi.waitFor(async () => expect(await again.db.all('SELECT text FROM Moments')).toEqual([{ text: '早安' }]))
  expect(await notices(), 'the retry leaves the notice read').toEqual([{ unread: 0 }])
})

it('confirms nothing when the device storage is full', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await upToDate(me, app)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await app.db.run(`CREATE TRIGGER full BEFORE INSERT ON Inbox BEGIN SELECT RAISE(FAIL, 'full'); END`)
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await vi.waitFor(() => expect(console.error).toHaveBeenCalled())
  await app.waitUntilIdle()
  expect((await me.phone.get('/message/lookup/offlineNew')).data.userMessageList).toHaveLength(1)
})

it('marks a message as sent although storing the result fails', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await upToDate(me, app)
  const id = await app.insertMessage(await app.assembleMessage({ action: '0', sender: me.id, receiver: friend.id, extra: me.id, content: '在吗', uuid: 'full', timestamp: Date.now() }, 1))
  const row = (await app.getMsg({ id }))!
  await app.db.run(`CREATE TRIGGER full BEFORE UPDATE ON Messages BEGIN SELECT RAISE(FAIL, 'full'); END`)
  const { useChatHistory } = await import('@/components/chat/useChatHistory')
  const history = useChatHistory(friend.id, 0)
  const state = () => history.chunks.value[0].rows.map(({ loading, fail }) => [loading, fail])
  app.onAppEvent('updateMessageList', ({ changed }) => changed && history.refresh(changed))
  const posted = app.postMessage(row).catch(() => {})
  await history.loadOlder()
  expect(state()).toEqual([[1, 0]])
  await posted
  await vi.waitFor(() => expect(state()).toEqual([[0, 1]]))
})

it('doesn\'t restore messages that the user has deleted', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  await upToDate(me, app)

  // The confirmation gets lost, so the next start finds the message in the backlog again.
  await me.phone.post('/dev/fault', { path: '/message/receive/', mode: 'drop' })
  await friend.phone.post('/message', { uid: me.id, content: '删掉我', format: 0 })
  await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['删掉我']))
  await app.waitUntilIdle()
  await app.db.batch([{ sql: 'DELETE FROM Messages' }, { sql: 'DELETE FROM Replys' }])
  app.kill()
  await friend.phone.request('PATCH', `/group/${group}/name?name=x`)

  const again = await me.device.start()
  await upToDate(me, again)
  expect(await again.db.all('SELECT content FROM Messages')).toEqual([])
  expect(again.root.index_num).toBe(0)
})

it('ignores a deleted message that is delivered twice', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await upToDate(me, app)
  const shown: unknown[] = []
  app.onAppEvent('messageArriving', ({ content }) => shown.push(content))
  const send = (content: string, more: object) => me.phone.post('/dev/packet', { userId: me.id, packet: { action: '0', sender: friend.id, receiver: me.id, format: 0, title: '', content, ...more } })
  await send('删掉我', { id: 701 })
  await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['删掉我']))
  await app.db.run('DELETE FROM Messages')
  await send('删掉我', { id: 701 })
  await send('早就删掉的', { id: 702, timestamp: Date.now() - 3600_000 })
  await send('新的', { id: 703 })
  await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['早就删掉的', '新的']))
  expect(shown).toEqual(['删掉我', '新的'])
})

it('dates backlog messages by server time when the phone clock is slow', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const ahead = Date.now() + 3 * 3600_000
  const times = [ahead - 7200_000, ahead - 3600_000, ahead]
  for (const timestamp of times)
    await me.phone.post('/dev/packet', { userId: me.id, packet: { action: '0', sender: friend.id, receiver: me.id, format: 0, title: '', content: '在吗', timestamp } })
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const reply = await fetchNow(address, options)
    return new Response(reply.body, { status: reply.status })
  })
  const app = await me.device.start()
  await upToDate(me, app)
  expect(await app.db.all('SELECT timestamp FROM Messages ORDER BY timestamp')).toEqual(times.map(timestamp => ({ timestamp })))
})

it('counts read receipts and replies that arrive before the sent message has its id', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  await upToDate(me, app)

  const inChat = { action: '0', sender: me.id, receiver: friend.id, extra: me.id, content: '一', uuid: 'one', timestamp: Date.now() }
  const inGroup = { ...inChat, action: '3', sender: group, receiver: me.id, content: '二', uuid: 'two' }
  const [one, two] = [await app.insertMessage(await app.assembleMessage(inChat, 1)), await app.insertMessage(await app.assembleMessage(inGroup, 1))]
  const { data: first } = await me.phone.post('/message', { uid: friend.id, content: '一', format: 0, uuid: 'one' })
  const { data: second } = await me.phone.post('/message/group', { groupId: group, content: '二', format: 0, uuid: 'two' })
  await friend.phone.post('/message/read', { uid: me.id, idList: [first] })
  await friend.phone.post('/message/read/group', { groupId: group, content: { [me.id]: [second] } })
  await friend.phone.post('/message', { uid: me.id, content: '好', format: 0, title: JSON.stringify({ qt: first }) })
  await upToDate(me, app)

  await Promise.all([one, two].map(async id => app.postMessage((await app.getMsg({ id }))!)))
  const marks = () => app.db.all('SELECT unread, readCount FROM Messages WHERE id IN (?, ?)', [one, two])
  await vi.waitFor(async () => expect(await marks()).toEqual([{ unread: 0, readCount: 0 }, { unread: 0, readCount: 1 }]))
  const [{ quote }] = await app.db.all<{ quote: string }>(`SELECT quote FROM Messages WHERE content = '好'`)
  expect(JSON.parse(quote)).toMatchObject({ messageId: first, content: '一' })
})

it('recognises own messages after a restart when packets arrived before the response', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  const { data: group } = await me.phone.post('/group', { name: '读书会', idList: [friend.id] })
  await upToDate(me, app)
  const write = async (packet: object, content: string) => app.insertMessage(await app.assembleMessage({ action: '0', sender: me.id, receiver: friend.id, extra: me.id, uuid: content, timestamp: Date.now(), content, ...packet }, 1))
  for (const content of ['到了', '没到'])
    await write({}, content)
  // The phone's clock was ahead and has been corrected since.
  const later = Date.now() + 7200_000
  await write({ action: '3', sender: group, receiver: me.id, id: later, timestamp: later }, '群里到了')
  const { data: first } = await me.phone.post('/message', { uid: friend.id, content: '到了', format: 0, uuid: '到了' })
  const { data: second } = await me.phone.post('/message/group', { groupId: group, content: '群里到了', format: 0, uuid: '群里到了' })
  app.kill()
  await friend.phone.post('/message/read', { uid: me.id, idList: [first] })
  // More messages than fit on one page of the group history, so that the app must search further pages
  for (let count = 0; count < 25; count++)
    await friend.phone.post('/message/group', { groupId: group, content: '哈', format: 0 })

  const again = await me.device.start()
  await upToDate(me, again)
  const { findSentMessageOnServer, checkUnconfirmedMessages } = await import('@/features/chats/findSentMessageOnServer')
  await checkUnconfirmedMessages()
  await again.waitUntilIdle()
  expect(await again.db.all(`SELECT messageId, loading, unread FROM Messages WHERE uuid IN ('到了', '群里到了') ORDER BY id`)).toEqual([
    { messageId: first, loading: 0, unread: 0 },
    { messageId: second, loading: 0, unread: 1 },
  ])
  expect(await again.db.all(`SELECT loading FROM Messages WHERE uuid = '没到'`)).toEqual([{ loading: 1 }])
  const sent = (await me.phone.get(`/message/lookup/p2p?id=${friend.id}`)).data
  expect(sent).toHaveLength(1)

  // On servers that store no `uuid`, an older message with the same text doesn't count.
  const searchHistoryWith = (timestamp: number) => findSentMessageOnServer(
    { uuid: 'new', type: 'chat', sender: me.id, receiver: friend.id, content: '好的', format: 0, timestamp: Date.now() },
    again.db,
    false,
    async (_, before) => ({ code: 200, message: '', data: before ? [] : [{ id: 77, action: '0', sender: me.id, receiver: friend.id, content: '好的', format: 0, timestamp }] }),
  )
  expect(await searchHistoryWith(Date.now() - 3600_000)).toBeUndefined()
  expect(await searchHistoryWith(Date.now())).toMatchObject({ messageId: 77 })
})

it('doesn\'t send a message that was deleted while offline', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await upToDate(me, app)
  const id = await app.insertMessage(await app.assembleMessage({ action: '0', sender: me.id, receiver: friend.id, extra: me.id, content: '发错了', uuid: 'wrong', timestamp: Date.now() }, 1))
  await me.phone.post('/dev/fault', { path: '/message', mode: 'drop', times: 2 })
  const posted = app.postMessage((await app.getMsg({ id }))!)
  await vi.waitFor(async () => expect((await me.phone.get('/dev/requests?path=/message')).data.some(({ body }: { body?: { uuid?: string } }) => body?.uuid === 'wrong')).toBe(true))
  const { deleteMessagesLocally } = await import('@/features/chats/deleteAndRecall')
  await deleteMessagesLocally([(await app.getMsg({ id }))!], { type: 'chat', id: friend.id })
  await posted
  // The simulated fault may still be active and drop this request, so it is repeated.
  const arrived = async () => (await friend.phone.get(`/message/lookup/p2p?id=${me.id}`)).data
  await vi.waitFor(async () => expect(await arrived()).toEqual([]))

  // The user deletes a message while the app checks whether an earlier attempt to send it has arrived.
  const failed = await app.insertMessage(await app.assembleMessage({ action: '0', sender: me.id, receiver: friend.id, extra: me.id, content: '又发错了', uuid: 'again', timestamp: Date.now(), fail: 1 }, 1))
  await me.phone.post('/dev/fault', { path: '/message/lookup/p2p', mode: 'slow', ms: 300 })
  const row = (await app.getMsg({ id: failed }))!
  const postedAgain = app.postMessage(row)
  await new Promise(resolve => setTimeout(resolve, 50))
  await deleteMessagesLocally([row], { type: 'chat', id: friend.id })
  await postedAgain
  expect(await arrived()).toEqual([])
})

it('receives messages after signing in again, even if packets arrived during sign-out', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await upToDate(me, app)
  const { startMessaging } = await import('./setup')
  const { enqueuePacket } = await import('./receiveQueue')
  await app.stopMessaging()
  enqueuePacket({ id: 1, action: '0', sender: friend.id, receiver: me.id, content: '晚了', timestamp: 1 })
  await app.waitUntilIdle()
  const stands = new Promise<void>(resolve => app.onAppEvent('channelConnected', resolve))
  startMessaging()
  await stands
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['在吗']), 5000)
})

it('doesn\'t confirm packets with the next account\'s sign-in', async () => {
  const other = await newPerson('小白')
  const me = await newPerson('我', [other])
  await other.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  const confirmations = async () => (await me.phone.get('/dev/requests?path=/message/receive/all')).data.length
  const before = await confirmations()
  await me.phone.post('/dev/fault', { path: '/message/receive/all', mode: 'lose' })
  const app = await me.device.start()
  await vi.waitFor(async () => expect(await confirmations()).toBe(before + 1), 5000)
  await app.stopMessaging()
  app.user.token = other.phone.token!
  const { startMessaging } = await import('./setup')
  startMessaging()
  await new Promise(resolve => setTimeout(resolve, 1500))
  expect(await confirmations()).toBe(before + 1)
  app.kill()
})

it('sends read receipts later when offline or when the app is killed', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await friend.phone.post('/message/group', { groupId: group, content: '大家好', format: 0 })
  const receipts = async () => (await friend.phone.get('/message/lookup/offlineNew')).data.actionMessageList.map(({ action }: { action: string }) => action).filter((action: string) => ['100', '321'].includes(action))
  const app = await me.device.start()
  await upToDate(me, app)
  await me.phone.post('/dev/fault', { path: '/message/read', mode: 'drop', times: 2 })
  const { markChatAsRead } = await import('@/features/chats/readChat')
  await Promise.all([markChatAsRead(friend.id, 0), markChatAsRead(group, 3)])
  const asked = async () => (await me.phone.get('/dev/requests?path=/message/read')).data.length
  await vi.waitFor(async () => expect(await asked()).toBeGreaterThanOrEqual(2))
  expect(await receipts()).toEqual([])
  app.kill()

  const again = await me.device.start()
  const { retryReadReceipts } = await import('@/features/chats/receipts')
  await retryReadReceipts()
  expect((await receipts()).sort()).toEqual(['100', '321'])
  const before = await asked()
  await retryReadReceipts()
  expect(await asked()).toBe(before)

  // The connection works; only the request with the read receipt gets lost.
  await friend.phone.post('/message', { uid: me.id, content: '还在吗', format: 0 })
  await upToDate(me, again)
  await me.phone.post('/dev/fault', { path: '/message/read', mode: 'drop' })
  const { markChatAsRead: readAgain } = await import('@/features/chats/readChat')
  await readAgain(friend.id, 0)
  await vi.waitFor(async () => expect(await receipts()).toHaveLength(3), 8000)
  again.kill()
})

it('confirms packets one by one when the backlog has no id', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await me.phone.post('/dev/plain', { on: 'true' })
  const wholes = async () => (await me.phone.get('/dev/requests?path=/message/receive/all')).data.length
  const before = await wholes()
  try {
    const app = await me.device.start()
    await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['在吗']))
    await vi.waitFor(async () => {
      const { data } = await me.phone.get('/message/lookup/offlineNew')
      expect(data.userMessageList).toEqual([])
    })
    expect(await wholes()).toBe(before)
  }
  finally {
    await me.phone.post('/dev/plain', { on: 'false' })
  }
})

it('confirms a redelivered backlog only once on a slow connection', async () => {
  let releasePackets = () => {}
  const backlogConfirmed = new Promise<void>(done => releasePackets = done)
  /** Packets over the connection arrive after the backlog has been confirmed. */
  class SlowSocket extends WebSocket {
    override emit(event: string | symbol, ...details: any[]): boolean {
      const isPacket = event === 'message' && !String(details[0]).includes('client_bind')
      if (!isPacket)
        return super.emit(event, ...details)
      backlogConfirmed.then(() => super.emit(event, ...details))
      return true
    }
  }
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  for (const content of ['一', '二', '三'])
    await friend.phone.post('/message', { uid: me.id, content, format: 0 })
  const confirmations = async () => (await me.phone.get('/dev/requests?path=/message/receive')).data.map(({ path }: { path: string }) => path)
  const before = (await confirmations()).length
  await me.phone.post('/dev/fault', { path: '/message/receive/all', mode: 'drop' })
  await me.phone.post('/dev/fault', { path: '/message/receive/all', mode: 'lose' })
  vi.stubGlobal('WebSocket', SlowSocket)
  try {
    const app = await me.device.start()
    await upToDate(me, app)
    releasePackets()
    await friend.phone.post('/message', { uid: me.id, content: '四', format: 0 })
    await vi.waitFor(async () => expect(await lines(app, 'chat', friend.id)).toEqual(['一', '二', '三', '四']), 5000)
    await upToDate(me, app)
    // Only later packets were confirmed individually.
    expect((await confirmations()).slice(before).filter((path: string) => path !== '/message/receive/all')).toHaveLength(1)
  }
  finally {
    vi.stubGlobal('WebSocket', WebSocket)
  }
})

it('shows new messages during catch-up and ends with the same order', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  const app = await me.device.start()
  await upToDate(me, app)
  app.kill()

  const write = async (content: string, title = '') => (await friend.phone.post('/message', { uid: me.id, content, format: 0, title })).data
  const rename = (name: string) => friend.phone.request('PATCH', `/group/${group}/name?name=${name}`)
  const slip = await write('发错了')
  const first = await write('去爬山吗')
  await rename('old')
  // The user left the group on a computer and was added again.
  const { data: { token } } = await me.phone.post('/dev/signIn', { userId: me.id, cid: 'computer', kind: 'desktop' })
  await server.phone(token).request('DELETE', `/group/member/quit/${group}`)
  await friend.phone.post('/group/inviteUser', { groupId: group, idList: [me.id] })
  await friend.phone.request('DELETE', `/friend/${me.id}`)
  await me.phone.post('/friend/apply/0', { id: friend.id, message: '我' })
  await friend.phone.post('/friend/accept', { uid: me.id, alias: '' })

  const greeted = '小白邀请您加入群聊'
  let arrives = () => {}
  const held = new Promise<void>(resolve => arrives = resolve)
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const reply = await fetchNow(address, options)
    await (address.includes('offlineNew') && 'x-app-type' in options.headers! && held)
    return reply
  })
  const handedOut = async () => (await me.phone.get('/dev/requests?path=/message/lookup/offlineNew')).data.filter(({ answered }: { answered: boolean }) => answered).length
  const before = await handedOut()
  const again = await me.device.start()
  await vi.waitFor(async () => expect(await handedOut()).toBeGreaterThan(before))
  await again.connection.waitForFirstConnection()
  await write('星期六', JSON.stringify({ qt: first }))
  await friend.phone.request('DELETE', `/message/revoke/${slip}?action=0`)
  await friend.phone.post('/message/group', { groupId: group, content: '欢迎回来', format: 0 })
  await rename('new')
  await vi.waitFor(async () => expect([...await lines(again, 'chat', friend.id), ...await lines(again, 'group', group)]).toEqual(['星期六', greeted, '欢迎回来']))

  arrives()
  await upToDate(me, again)
  const greeting = '我通过了你的朋友验证请求，现在我们可以开始聊天了'
  expect(await lines(again, 'chat', friend.id)).toEqual(['撤回了一条消息', '去爬山吗', greeting, '星期六'])
  const [{ quote }] = await again.db.all<{ quote: string }>(`SELECT quote FROM Messages WHERE content = '星期六'`)
  expect(JSON.parse(quote)).toMatchObject({ messageId: first, content: '去爬山吗' })
  expect(await lines(again, 'group', group)).toEqual([greeted, '欢迎回来', '小白将群名称修改为new'])
  expect(await chat(again, 'chat', friend.id)).toMatchObject({ remove: 0, badge: 4, content: '星期六' })
  expect(await chat(again, 'group', group)).toMatchObject({ remove: 0, name: 'new' })
})

it.each(['request', 'answer'])('keeps the latest group name when the %s for a backlog is delayed', async (late) => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  const app = await me.device.start()
  await upToDate(me, app)
  app.kill()

  let [arrives, isAsked] = [() => {}, () => {}]
  const held = new Promise<void>(resolve => arrives = resolve)
  const asked = new Promise<void>(resolve => isAsked = resolve)
  let confirmed = 0
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const isOfApp = 'x-app-type' in options.headers!
    if (isOfApp && address.includes('offlineNew')) {
      const reply = late === 'answer' && await fetchNow(address, options)
      isAsked()
      await held
      return reply || fetchNow(address, options)
    }
    // The confirmation of the second group name reaches the server late.
    if (isOfApp && address.includes('/message/receive/') && !address.includes('/all') && ++confirmed === 2) {
      arrives()
      await new Promise(resolve => setTimeout(resolve, 1000))
    }
    return fetchNow(address, options)
  })
  const again = await me.device.start()
  await asked
  await again.connection.waitForFirstConnection()
  await friend.phone.request('PATCH', `/group/${group}/name?name=older`)
  await vi.waitFor(async () => expect(await again.db.all(`SELECT id FROM Inbox WHERE packet LIKE '%older%'`)).toHaveLength(1))
  await vi.waitFor(() => expect(confirmed).toBe(1))
  await again.waitUntilIdle()
  await friend.phone.request('PATCH', `/group/${group}/name?name=newest`)
  await held
  await upToDate(me, again)
  expect(await chat(again, 'group', group)).toMatchObject({ name: 'newest' })
  expect((await lines(again, 'group', group)).slice(-2)).toEqual(['小白将群名称修改为older', '小白将群名称修改为newest'])
})

it('receives events when the connection returns at the end of a backlog', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  const app = await me.device.start()
  await upToDate(me, app)
  const run = app.db.run.bind(app.db)
  vi.spyOn(app.db, 'run').mockImplementationOnce(async (...statement) => {
    const stands = new Promise<void>(resolve => app.onAppEvent('channelConnected', resolve))
    app.connection.reconnect()
    await stands
    return run(...statement)
  })
  await app.catchUp()
  await friend.phone.request('PATCH', `/group/${group}/name?name=new`)
  await vi.waitFor(async () => expect(await chat(app, 'group', group)).toMatchObject({ name: 'new' }), 5000)
})

it('knows the user\'s own name in a group whose first member page lacks the user', async () => {
  const others = await Promise.all(Array.from({ length: 21 }, (_, place) => newPerson(`朋友${place}`)))
  const me = await newPerson('我自己')
  const owner = await newPerson('群主', [...others, me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  const { data: group } = await owner.phone.post('/group', { name: '大群', idList: [...others, me].map(({ id }) => id) })
  await upToDate(me, app)
  await me.phone.post('/group/member/alias', { groupId: group, alias: '球王' })
  await owner.phone.post('/message/group', { groupId: group, content: '@球王 来吗', format: 0 })
  await upToDate(me, app)
  expect(JSON.parse((await chat(app, 'group', group))!.symbols || '[]')).toMatchObject([{ extra: owner.id }])
})

it('syncs groups and friends that the user changes or leaves on another device', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  const { data: { token } } = await me.phone.post('/dev/signIn', { userId: me.id, cid: 'computer', kind: 'desktop' })
  const computer = server.phone(token)
  const known = () => app.db.all('SELECT id, name, remove FROM Groups')

  const { data: group } = await computer.post('/group', { name: '读书会', idList: [friend.id] })
  await upToDate(me, app)
  expect(await known()).toEqual([{ id: group, name: '读书会', remove: 0 }])
  expect(await chat(app, 'group', group)).toMatchObject({ name: '读书会', badge: 0, remove: 0 })
  expect(await app.db.all('SELECT uid, type FROM Members ORDER BY type')).toEqual([{ uid: friend.id, type: 0 }, { uid: me.id, type: 1 }])
  // A new group may already be stored with the account's data before the packet about it arrives.
  await app.db.run(`INSERT INTO Groups (id, uid, name, disturb, remove, createtime) VALUES (?, ?, '', 0, 0, ?)`, [group + 1, me.id, Date.now()])
  await computer.post('/group', { name: '爬山队', idList: [friend.id] })
  await upToDate(me, app)
  expect(await lines(app, 'group', group + 1)).toEqual(['我邀请小白加入群聊'])
  await computer.request('DELETE', `/group/${group + 1}`)
  await upToDate(me, app)
  await app.db.run('DELETE FROM Groups WHERE id = ?', [group + 1])

  await computer.request('PATCH', `/group/${group}/name?name=new`)
  await upToDate(me, app)
  expect(await known()).toMatchObject([{ name: 'new' }])

  // The app learns of a group only from a message in it.
  await app.db.batch([{ sql: 'DELETE FROM Groups' }, { sql: 'DELETE FROM Replys' }])
  await computer.post('/message/group', { groupId: group, content: '大家好', format: 0 })
  await vi.waitFor(async () => expect(await known()).toEqual([{ id: group, name: 'new', remove: 0 }]))
  expect(await chat(app, 'group', group)).toMatchObject({ name: 'new', badge: 0 })
  expect((await lines(app, 'group', group)).at(-1)).toBe('大家好')

  await computer.request('DELETE', `/group/${group}`)
  await upToDate(me, app)
  expect(await known()).toMatchObject([{ remove: 1 }])
  expect(await chat(app, 'group', group)).toBeUndefined()

  await friend.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await upToDate(me, app)
  expect(await lines(app, 'chat', friend.id)).toEqual(['在吗'])
  await computer.request('DELETE', `/friend/${friend.id}`)
  await upToDate(me, app)
  expect([await lines(app, 'chat', friend.id), await chat(app, 'chat', friend.id)]).toEqual([[], undefined])
})

it('doesn\'t bring back a group that the user leaves while a message is being confirmed', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('小白', [me])
  const { data: group } = await friend.phone.post('/group', { name: '读书会', idList: [me.id] })
  const app = await me.device.start()
  await upToDate(me, app)
  const { confirmAndLeaveGroup } = await import('@/features/groups/leaveGroup')
  await me.phone.post('/dev/fault', { path: '/message/receive/1', mode: 'slow', ms: 500 })
  await friend.phone.post('/message/group', { groupId: group, content: '大家好', format: 0 })
  const leaving = confirmAndLeaveGroup(group)
  app.dialogs[0].close(true)
  await leaving
  await upToDate(me, app)
  expect(await chat(app, 'group', group)).toBeUndefined()
})

it('shows a group as left when the user was added and removed while away', async () => {
  const me = await newPerson('我')
  const owner = await newPerson('群主', [me])
  const app = await me.device.start()
  await vi.waitFor(() => app.catchUp())
  app.kill()
  const { data: group } = await owner.phone.post('/group', { name: '读书会', idList: [me.id] })
  await owner.phone.post('/message/group', { groupId: group, content: '大家好', format: 0 })
  await owner.phone.post('/group/member/delete', { groupId: group, idList: [me.id] })

  const again = await me.device.start()
  await upToDate(me, again)
  expect(await lines(again, 'group', group)).toEqual(['大家好', '群主将您移出群聊'])
  expect(await chat(again, 'group', group)).toMatchObject({ name: '群聊', remove: 1 })
})

it('reports a disabled account after being away, but not one that was enabled again', async () => {
  vi.stubGlobal('document', { documentElement: { style: { setProperty() {} } } })
  const me = await newPerson('我')
  await me.phone.post('/dev/ban', { userId: me.id })
  await me.phone.post('/dev/ban', { userId: me.id, banned: false })
  const app = await me.device.start()
  await upToDate(me, app)
  expect(app.dialogs).toEqual([])
  app.kill()

  await me.phone.post('/dev/ban', { userId: me.id })
  const again = await me.device.start()
  await vi.waitFor(() => expect(again.dialogs.map(({ content }) => content)).toEqual([expect.stringContaining('已被系统禁用')]))
  expect(me.device.read('accessToken')).toBeUndefined()
})

it('restores chats, unread counts and own messages that a damaged database has lost', async () => {
  const me = await newPerson('我')
  const [anna, bo] = [await newPerson('安娜', [me]), await newPerson('博文', [me])]
  const app = await me.device.start()
  await upToDate(me, app)
  await me.phone.post('/message', { uid: anna.id, content: '到了吗', format: 0 })
  for (const content of ['一', '二'])
    await anna.phone.post('/message', { uid: me.id, content, format: 0 })
  await bo.phone.post('/message', { uid: me.id, content: '在吗', format: 0 })
  await upToDate(me, app)
  await app.db.run(`DELETE FROM Messages WHERE content IN ('到了吗', '一')`)
  await app.db.run('DELETE FROM Replys WHERE sender = ?', [bo.id])
  const { setItem } = await import('@/store/cache')
  setItem(`${me.id}_FILES`, { aside: 1, lost: true })

  const { restoreMessagesAfterDataLoss } = await import('@/features/chats/restoreMessagesAfterDataLoss')
  // Only messages older than the server time are restored as read. The app knows that time only to the second, so wait.
  await new Promise(resolve => setTimeout(resolve, 1500))
  // Messages from this device never arrive on the channel, so the newest ones must be restored, too.
  await me.phone.post('/message', { uid: anna.id, content: '马上到', format: 0 })
  // A passing fault of the server must not leave out a chat.
  for (const path of ['/message/lookup/offlineNew', '/message/lookup/p2p'])
    await me.phone.post('/dev/fault', { path, mode: 'refuse' })
  await restoreMessagesAfterDataLoss()
  expect(await lines(app, 'chat', anna.id)).toEqual(['到了吗', '一', '二', '马上到'])
  expect(await app.db.all(`SELECT unread FROM Messages WHERE content = '到了吗'`)).toEqual([{ unread: 1 }])
  expect(await chat(app, 'chat', anna.id)).toMatchObject({ badge: 1 })
  expect(await chat(app, 'chat', bo.id)).toMatchObject({ badge: 1, name: '博文' })
})
