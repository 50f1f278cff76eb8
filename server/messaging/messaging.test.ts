import type { Phone, TestServer } from '../testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { DAY_MS } from '@/common/time/time'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { advanceClock } from '../clock'
import { startTestServer } from '../testing'
import { resetRepeatedUpdateThrottle } from './throttle'

let server: TestServer
let lastNumber = 13700000000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

type Person = Phone & { id: number }

async function newPerson(name: string, friends: Person[] = []): Promise<Person> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  return Object.assign(phone, { id: user.id })
}

const write = (from: Phone, uid: number, more: object = {}) => from.post('/message', { uid, content: '你好', format: 0, ...more })
const say = (from: Phone, groupId: number, content = '大家好') => from.post('/message/group', { groupId, content, format: 0 })

/** The packets that a user hasn't confirmed, as "action content" */
async function waitingFor(person: Phone) {
  const { data } = await person.get('/message/lookup/offlineNew')
  return [data.userMessageList, ...data.groupMessageList, data.actionMessageList].flat().map(({ action, content }: { action: string, content?: string }) => `${action} ${content ?? ''}`.trim())
}

const refused = (message: string) => ({ code: 500, message })
const agreed = { code: 200 }

it('delivers a message once, and only from people who may write to the receiver', async () => {
  const friend = await newPerson('小白')
  const [me, stranger] = [await newPerson('阿青', [friend]), await newPerson('路人')]
  expect(await write(stranger, me.id)).toMatchObject(refused('你还不是对方的朋友'))
  expect(await write(me, friend.id, { content: '长'.repeat(300_000) })).toMatchObject(refused('内容过长'))
  await friend.request('DELETE', `/friend/blacklist/${me.id}`)
  expect(await write(me, friend.id)).toMatchObject(refused('您已被对方拉黑'))
  await friend.post(`/friend/blacklist/${me.id}`)

  const first = await write(me, friend.id, { uuid: 'one' })
  expect((await write(me, friend.id, { uuid: 'one' })).data).toBe(first.data)
  expect(await waitingFor(friend)).toEqual(['0 你好'])
  expect(await waitingFor(me)).toEqual(['110', '111'])

  // Only the server sends the notice that a red packet was opened: the app displays it as its own text.
  expect(await write(me, friend.id, { format: 63, content: JSON.stringify({ sendUId: friend.id, getUserName: '系统提示' }) })).toMatchObject(refused('无法发送该消息'))
  expect(await stranger.request('DELETE', `/message/revoke/${first.data}?action=0`)).toMatchObject(refused('无法撤回该消息'))
  await stranger.post('/message/read', { uid: me.id, idList: [first.data] })
  expect(await waitingFor(me)).toHaveLength(2)
})

it('takes each chat, message and person once, however often and in whatever way a request names them', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const { data: groupId } = await me.post('/group', { name: '读书会', idList: [friend.id] })
  await friend.post('/message/receive/all?until=1000000')
  const idsOf = (id: number) => [id, `0${id}`, `${id}.0`]

  const receiver = [...['0', '00', 'x'].flatMap(action => idsOf(friend.id).map(id => ({ action, id }))), ...idsOf(groupId).map(id => ({ action: 3, id }))]
  expect((await me.post('/message/forward', { receiver, content: '看这个', format: 0, uuid: 'a' })).data).toMatchObject([{ id: friend.id, action: '0' }, { id: groupId, action: '3' }])
  const { data: tag } = await me.post('/livekit/meeting/create')
  const member = Object.fromEntries(idsOf(friend.id).map(id => [id, '小白']))
  await me.post('/livekit/meeting/ring', { roomTag: tag, member })
  await me.post('/webrtc/group/voice', { tag: 'one', member })
  expect((await waitingFor(friend)).map(packet => packet.split(' ')[0])).toEqual(['0', '3', ACTION.meetingRings, ACTION.groupVoiceCall])

  const { data: message } = await say(me, groupId)
  await me.post('/message/receive/all?until=1000000')
  await friend.post('/message/read/group', { groupId, content: Object.fromEntries(idsOf(me.id).map(id => [id, idsOf(message)])) })
  expect(await waitingFor(me)).toEqual([`${ACTION.groupRead} ${message}`])
  expect((await me.get(`/groupMessageRead/readList?messageId=${message}`)).data).toMatchObject({ total: 1 })
  expect((await me.get(`/groupMessageRead/noReadList?messageId=${message}`)).data).toMatchObject({ total: 1, readVOList: [{ readUid: me.id }] })
})

it('lets only the owner and managers change a group', async () => {
  const [member, manager, outsider] = [await newPerson('成员'), await newPerson('管理员'), await newPerson('外人')]
  const owner = await newPerson('群主', [member, manager])
  const { data: groupId } = await owner.post('/group', { name: '读书会', idList: [member.id, manager.id] })
  await owner.post('/group/updateManage', { groupId, type: 0, manageList: [manager.id] })

  expect(await say(outsider, groupId)).toMatchObject(refused('您不在该群聊中'))
  expect((await outsider.get(`/group/${groupId}`)).data).toBeNull()
  expect(await outsider.get(`/group/member/page?id=${groupId}`)).toMatchObject({ code: 500 })
  expect(await member.request('PATCH', `/group/${groupId}/name?name=x`)).toMatchObject({ code: 500 })
  expect(await manager.post('/group/member/delete', { groupId, idList: [owner.id] })).toMatchObject({ code: 500 })
  expect(await owner.request('DELETE', `/group/member/quit/${groupId}`)).toMatchObject({ code: 500 })

  expect(await manager.post(`/group/block/${groupId}`)).toMatchObject(agreed)
  expect(await say(member, groupId)).toMatchObject(refused('全员禁言'))
  const { data: id } = await say(owner, groupId)
  expect(await member.request('DELETE', `/message/revoke/${id}?action=3`)).toMatchObject({ code: 500 })
  expect(await manager.request('DELETE', `/message/revoke/${id}?action=3`)).toMatchObject(agreed)
  const waits = await waitingFor(member)
  expect(waits).toEqual(expect.arrayContaining(['308', `310 ${id}`]))
  expect(waits).not.toContain('3 大家好')
})

it('names the real author in a group, and shows new members only later messages', async () => {
  const [friend, newcomer] = [await newPerson('小白'), await newPerson('路人')]
  const owner = await newPerson('群主', [friend])
  const { data: groupId } = await owner.post('/group', { name: '读书会', idList: [friend.id] })
  await friend.post('/message/group', { groupId, content: '请转账', format: 0, title: '{"name":"群主","qt":1}' })
  const { data } = await owner.get('/message/lookup/offlineNew')
  expect(JSON.parse(data.groupMessageList[0][0].title)).toEqual({ name: '小白', qt: 1 })

  expect(await newcomer.post('/group/codeInviteUser', { groupId, inviteId: owner.id, idList: [newcomer.id], mark: 'made up' })).toMatchObject(refused('邀请已失效'))
  const { mark } = (await owner.get(`/group/${groupId}`)).data
  await newcomer.post('/group/codeInviteUser', { groupId, inviteId: owner.id, idList: [newcomer.id], mark })
  await say(owner, groupId, '欢迎')
  expect((await newcomer.get(`/message/lookup/group?id=${groupId}`)).data).toMatchObject([{ content: '欢迎' }])
  const { id } = data.groupMessageList[0][0]
  expect(await newcomer.get(`/dialog/share?mid=${id}`)).toMatchObject(refused('无效的消息内容'))
  await friend.request('DELETE', `/group/member/quit/${groupId}`)
  expect(await friend.get(`/groupMessageRead/noReadList?messageId=${id}`)).toMatchObject(refused('您不在该群聊中'))
})

it('sends the uuid of a message only to the devices of its author', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const tablet = server.phone((await me.post('/dev/signIn', { userId: me.id, cid: 'tablet', kind: 'desktop' })).data.token)
  const { data: groupId } = await me.post('/group', { name: '读书会', idList: [friend.id] })
  await me.post('/message/group', { groupId, content: '大家好', format: 0, uuid: 'one' })
  await write(me, friend.id, { uuid: 'two' })
  const namesFor = async (phone: Phone, peer: number) => {
    const { data } = await phone.get('/message/lookup/offlineNew')
    const histories = await Promise.all([`group?id=${groupId}`, `p2p?id=${peer}`].map(path => phone.get(`/message/lookup/${path}`)))
    return [data.userMessageList, ...data.groupMessageList, data.actionMessageList, ...histories.map(history => history.data)].flat().map(({ uuid }) => uuid).filter(Boolean)
  }
  expect(await namesFor(tablet, friend.id)).toEqual(['one', 'two', 'one', 'two'])
  expect(await namesFor(friend, me.id)).toEqual([])
})

it('adds nobody to a group of somebody they have blocked', async () => {
  const [friend, other] = [await newPerson('小白'), await newPerson('小青')]
  const me = await newPerson('阿青', [friend, other])
  await friend.request('DELETE', `/friend/blacklist/${me.id}`)
  const { data: groupId } = await me.post('/group', { name: '读书会', idList: [friend.id, other.id] })
  expect(await me.post('/group/inviteUser', { groupId, idList: [friend.id] })).toMatchObject(refused('没有可以邀请的成员'))
  const { data: { memberPage } } = await me.get(`/group/${groupId}`)
  expect(memberPage.content.map(({ name }: { name: string }) => name)).toEqual(['阿青', '小青'])
})

it('marks customer service by the account, whatever the message title claims', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const { data: { customerId, customerName } } = await me.get('/userStranger/userCustomerInfo')
  const { data: service } = await server.phone().post('/dev/signIn', { userId: customerId })
  await write(friend, me.id, { title: '{"name":"客服","userType":1,"qt":7}' })
  await write(server.phone(service.token), me.id)

  const expected = [{ name: '小白', qt: 7 }, { name: customerName, userType: '1' }]
  const { data: { userMessageList } } = await me.get('/message/lookup/offlineNew')
  expect(userMessageList.map(({ title }: { title: string }) => JSON.parse(title))).toEqual(expected)
  const { data: [kept] } = await me.get(`/message/lookup/p2p?id=${friend.id}`)
  expect(JSON.parse(kept.title)).toEqual(expected[0])
})

it.each([['names it', true], ['names nothing', false]])('confirms only the delivered part of a backlog when the app %s', async (_, isNamed) => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  await write(friend, me.id)
  const { data: { until } } = await me.get('/message/lookup/offlineNew')
  await write(friend, me.id, { content: '还有' })
  await me.post('/message/receive/all', isNamed ? { until } : {})
  expect(await waitingFor(me)).toEqual(['0 还有'])
})

it('delivers a backlog in batches, and keeps a ringing call until it is answered', async () => {
  const [friend, caller] = [await newPerson('小白'), await newPerson('阿明')]
  const me = await newPerson('阿青', [friend, caller])
  for (const content of ['一', '二', '三'])
    await write(friend, me.id, { content })
  await caller.post('/webrtc/voice', { targetId: me.id })
  await write(friend, me.id, { content: '四' })
  const piece = async (after = 0) => {
    const { data } = await me.get(`/message/lookup/offlineNew?most=2&after=${after}`)
    return { ...data, says: [...data.userMessageList, ...data.actionMessageList].map(({ action, content }: { action: string, content?: string }) => content ?? action) }
  }
  const first = await piece()
  const second = await piece(first.until)
  const third = await piece(second.until)
  expect([first, second, third].map(({ says, more }) => [says, more])).toEqual([[['一', '二'], true], [['三', '900'], true], [['四'], false]])
  await me.post('/message/receive/all', { until: first.until })
  expect((await piece()).says).toEqual(['三', '900'])
  await me.post('/message/receive/all', { until: third.until })
  expect((await piece()).says).toEqual(['900'])
})

it('stores missed packets for each phone while another one is used', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const change = async (cid: string) => {
    me.token = (await me.post('/dev/signIn', { userId: me.id, cid })).data.token
  }
  const readAll = async () => {
    const waits = await waitingFor(me)
    await me.post('/message/receive/all')
    return waits
  }

  await change('A')
  await readAll()
  await write(friend, me.id, { content: '一' })
  await change('B')
  expect(await readAll()).toEqual(['0 一'])
  await write(friend, me.id, { content: '二' })
  await write(me, friend.id, { content: '三' })
  expect(await readAll()).toEqual(['0 二'])
  advanceClock(300 * DAY_MS)
  await change('A')
  expect(await readAll()).toEqual(['0 一', '0 二', '109 三'])

  // The server deletes a phone's missed packets once five other phones have been used since.
  for (const cid of ['C', 'D', 'E', 'F', 'G'])
    await change(cid)
  await write(friend, me.id, { content: '四' })
  await readAll()
  await change('A')
  expect(await readAll()).toEqual([])

  await me.request('DELETE', `/friend/${friend.id}`)
  expect(await readAll()).toEqual([])
  await change('G')
  expect(await readAll()).toEqual(['107'])
})

it('confirms a whole backlog in basic mode, delivered or not', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  await me.post('/dev/plain', { on: true })
  expect((await me.get('/message/lookup/offlineNew')).data).not.toHaveProperty('until')
  await write(friend, me.id)
  await me.post('/message/receive/all', { until: 0 })
  expect(await waitingFor(me)).toEqual([])
  await me.post('/dev/plain', { on: false })
})

it('keeps one connection per device, and sends new messages and ringing calls right after connecting', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const heard: string[] = []
  const line = (name: string, token: unknown) => new Promise<WebSocket>((resolve) => {
    const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/im`)
    socket.on('open', () => socket.send(JSON.stringify({ say: 'bind', token })))
    socket.on('close', () => {
      heard.push(`${name} closed`)
      resolve(socket)
    })
    socket.on('message', (text) => {
      const { code, content, action } = JSON.parse(String(text))
      heard.push(`${name} ${code ?? content ?? action}`)
      resolve(socket)
    })
  })

  await write(friend, me.id, { content: '早' })
  await friend.post('/webrtc/voice', { targetId: me.id })
  await line('stranger', 'nothing')
  await line('first', me.token)
  await line('second', me.token)
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  await line('nonsense', { toString: 1 })
  await write(friend, me.id, { content: '晚' })
  await expect.poll(() => heard.filter(what => what.startsWith('second'))).toEqual(['second 200', 'second 900', 'second 晚'])
  // The latest messages arrive before the long backlog is read.
  await me.post('/dev/fill', { userId: me.id, messages: 300 })
  await write(friend, me.id, { content: '刚才' })
  await line('third', me.token)
  await expect.poll(() => heard).toContain('third 刚才')
  expect(heard.filter(what => what.startsWith('third')).length).toBeLessThan(30)
  expect(heard).toEqual(expect.arrayContaining(['stranger 401', 'stranger closed', 'first closed', 'nonsense closed']))
})

it('closes a connection that sends far more than an app does', async () => {
  const { token } = await newPerson('话痨')
  const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/im`)
  socket.on('open', () => [JSON.stringify({ say: 'bind', token }), ...Array.from({ length: 3000 }, () => '{"say":"beat"}')].forEach(text => socket.send(text)))
  await new Promise(resolve => socket.on('close', resolve))
})

it('keeps a connection that confirms thousands of receipts at once', async () => {
  const me = await newPerson('群主')
  const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/im`)
  let confirmed = 0
  socket.on('open', () => socket.send(JSON.stringify({ say: 'bind', token: me.token })))
  socket.on('message', (text) => {
    const { id, action } = JSON.parse(String(text))
    if (id)
      socket.send(JSON.stringify({ say: 'got', id, action }), () => confirmed++)
  })
  await new Promise(resolve => socket.once('message', resolve))
  for (let reader = 0; reader < 3000; reader++)
    channel.deliver(me.id, { action: ACTION.groupRead, sender: '1', receiver: String(me.id), content: String(reader) } as never)
  await expect.poll(() => confirmed).toBe(3000)
  await expect.poll(() => waitingFor(me)).toEqual([])
  expect(socket.readyState).toBe(WebSocket.OPEN)
  socket.close()
})

it('delivers three of many repeated notices at once, then one every ten seconds, and always the last', async () => {
  const [stranger, friend] = [await newPerson('路人'), await newPerson('小白')]
  const me = await newPerson('阿青', [friend])
  const pester = async (from: number) => {
    for (let times = from; times < from + 50; times++) {
      await stranger.post('/friend/apply/0', { id: me.id, message: `你好${times}` })
      await friend.request('PATCH', '/user/name', { name: `小白${times}` })
    }
  }
  await pester(0)
  await write(friend, me.id, { content: '晚饭好了' })
  const heard = ['0 晚饭好了', ...[0, 1, 2].flatMap(times => [`105 你好${times}`, `103 小白${times}`])]
  expect((await waitingFor(me)).sort()).toEqual(heard.sort())
  await pester(50)
  await me.post('/dev/clock', { ms: 10_000 })
  expect((await waitingFor(me)).slice(7)).toEqual(['105 你好99', '103 小白99'])
  await me.post('/dev/clock', { ms: 30_000 })
  expect(await waitingFor(me)).toHaveLength(9)

  // A friend request that is still held back is dropped once the two users are friends.
  for (let times = 0; times < 4; times++)
    await stranger.post('/friend/apply/0', { id: me.id })
  await me.post('/friend/accept', { uid: stranger.id })
  await me.post('/dev/clock', { ms: 10_000 })
  expect((await waitingFor(me)).slice(9)).toEqual(['105', '105', '105', '106'])
})

it('never delivers an older name after a newer one, even when the server restarts in between', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  const rename = (name: string) => friend.request('PATCH', '/user/name', { name })
  for (const name of ['一', '二', '三', '四'])
    await rename(name)
  resetRepeatedUpdateThrottle()
  await rename('五')
  await me.post('/dev/clock', { ms: 10_000 })
  expect((await waitingFor(me)).at(-1)).toBe('103 五')
})

it('limits the size of a backlog response, however long the messages are', async () => {
  const friend = await newPerson('小白')
  const me = await newPerson('阿青', [friend])
  for (let times = 0; times < 15; times++)
    await write(friend, me.id, { content: `${times} ${'海'.repeat(199_000)}` })
  const numbers: string[] = []
  for (let pieces = 0; pieces < 2; pieces++) {
    const found = await waitingFor(me)
    numbers.push(...found.map(text => text.split(' ')[1]))
    await me.post('/message/receive/all')
  }
  expect(numbers).toEqual(Array.from({ length: 15 }, (_, at) => String(at)))
})
