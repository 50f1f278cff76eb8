/*
 * Tests calls between two users and group calls through the HTTP routes, and checks the packets
 * that reach each user over a WebSocket. `newPerson` creates a user with both connections.
 * Requests are awaited one by one, which fixes the order of the packets, but these arrive on their
 * own time, so `heard` is polled. Each test creates its own users, and group calls are told apart
 * by their `tag`.
 */
import type { Phone, TestServer } from '../testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startTestServer } from '../testing'

let server: TestServer
/**
 * Incremented before use, so each person gets a telephone number of their own, starting with
 * 13700000001.
 */
let lastNumber = 13700000000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

type Person = Phone & { id: number, heard: string[], say: (said: object) => void }

/** A user whose app is connected. `heard` lists the packets it receives: action, content and extra. */
async function newPerson(name: string, friends: Person[] = []): Promise<Person> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  const heard: string[] = []
  const socket = new WebSocket(`${server.origin().replace('http', 'ws')}/im`)
  // `send` throws while the socket is still connecting, so `bind` has to wait for this.
  await new Promise(resolve => socket.on('open', resolve))
  socket.on('message', (text) => {
    const { action, content, extra } = JSON.parse(String(text))
    // Missing and empty parts are dropped: a packet without content and extra is recorded as
    // `900`, one with content as `908 offer`.
    if (action)
      heard.push([action, content, extra].filter(Boolean).join(' '))
  })
  const say = (said: object) => socket.send(JSON.stringify(said))
  say({ say: 'bind', token })
  return Object.assign(phone, { id: user.id, heard, say })
}

const over = { code: 500, message: '通话已结束' }
const agreed = { code: 200 }

it('forwards the signals of a call only between its two participants', async () => {
  const bo = await newPerson('博文')
  const anna = await newPerson('安娜', [bo])
  const stranger = await newPerson('路人')
  expect(await stranger.post('/webrtc/voice', { targetId: anna.id })).toMatchObject({ message: '你还不是对方的朋友' })
  expect(await anna.post('/webrtc/voice', { targetId: bo.id })).toMatchObject(agreed)
  expect(await stranger.post('/webrtc/accept', { targetId: anna.id })).toMatchObject(over)
  // The caller can't accept: the route looks for a call from `targetId` to the user, and here it
  // runs the other way.
  expect(await anna.post('/webrtc/accept', { targetId: bo.id })).toMatchObject(over)
  // Signals need a call in which both members are `in`, and Bo's phone is still ringing.
  expect(await anna.post('/webrtc/transmit/offer', { uid: bo.id, content: 'too early' })).toMatchObject(over)
  // A late hang-up from an earlier call doesn't end the one that rings now.
  expect(await bo.post('/webrtc/hangup', { targetId: anna.id })).toMatchObject(over)
  await bo.post('/webrtc/accept', { targetId: anna.id })
  await anna.post('/webrtc/transmit/offer', { uid: bo.id, content: 'offer' })
  expect(await stranger.post('/webrtc/transmit/ice', { uid: bo.id, content: 'ice' })).toMatchObject(over)
  expect(await stranger.post('/webrtc/hangup', { targetId: bo.id })).toMatchObject(over)
  // The request that ends the first call arrives when the second one is ringing already.
  await bo.post('/webrtc/voice', { targetId: anna.id })
  // Two calls exist now: the answered one from Anna and the ringing one from Bo. This removes only
  // the answered one.
  await anna.post('/webrtc/hangup', { targetId: bo.id })
  // Succeeds only if Bo's new call has survived the hang-up.
  expect(await anna.post('/webrtc/accept', { targetId: bo.id })).toMatchObject(agreed)
  await bo.post('/webrtc/hangup', { targetId: anna.id })
  expect(await bo.post('/webrtc/transmit/answer', { uid: anna.id, content: 'too late' })).toMatchObject(over)
  await expect.poll(() => anna.heard).toEqual(['902', '900', '905'])
  // There is no `905` here, although Anna hung up: that packet would have ended the call that Bo
  // had just started. Anna does get one, because nothing rings when Bo hangs up.
  await expect.poll(() => bo.heard).toEqual(['900', '908 offer', '902'])
  expect(stranger.heard).toEqual([])
})

it('tells a user who comes online later whether a call still rings', async () => {
  const bo = await newPerson('博文')
  const anna = await newPerson('安娜', [bo])
  const waiting = async () => (await bo.get('/message/lookup/offlineNew')).data.actionMessageList.map(({ action, state }: { action: string, state?: number }) => [action, state])
  await anna.post('/webrtc/video', { targetId: bo.id })
  // The invitation has no state while the call rings; once it's cancelled, the same entry is
  // returned with state 0.
  expect(await waiting()).toEqual([['901', undefined]])
  await anna.post('/webrtc/cancel', { targetId: bo.id, type: 0 })
  expect(await waiting()).toEqual([['901', 0]])
  await anna.post('/webrtc/voice', { targetId: bo.id })
  await bo.post('/webrtc/reject', { targetId: anna.id })
  // Rejecting deletes the waiting copies of the second invitation, so only the cancelled video
  // call is left.
  expect(await waiting()).toEqual([['901', 0]])
})

it('admits only invited users to a group call, and lets only the host control it', async () => {
  const [bo, chen, stranger] = [await newPerson('博文'), await newPerson('晨曦'), await newPerson('路人')]
  const anna = await newPerson('安娜', [bo, chen])
  const call = (person: Person, path: string, more: object = {}) => person.post(`/webrtc/group/${path}`, { tag: 'a', ...more })
  // Nobody on this list may be invited, so the request fails before a call is created and tag `a`
  // stays free for the next line.
  expect(await call(anna, 'voice', { member: { [stranger.id]: '路人' } })).toMatchObject({ code: 500 })
  // The names sent here aren't used: the packets expected below carry the stored ones. Anna and
  // the stranger are filtered out of the list.
  await call(anna, 'voice', { member: { [anna.id]: '老板', [bo.id]: '骗子', [stranger.id]: '路人' } })
  await call(bo, 'accept', { audio: 1, video: 0 })
  // Membership is checked before the host, so a stranger learns only that the call is over, while
  // Bo is told that he isn't the host.
  for (const path of ['accept', 'quit', 'microphone/disable', 'finish'])
    expect(await call(stranger, path)).toMatchObject(over)
  for (const path of ['microphone/disable', 'finish', 'cancel'])
    expect(await call(bo, path)).toMatchObject({ message: '只有发起人可以操作' })
  expect(await call(stranger, 'transmit/offer', { uid: bo.id, description: 'offer' })).toMatchObject(over)
  await call(anna, 'transmit/offer', { uid: bo.id, description: 'offer', audio: 1, video: 0 })
  await call(anna, 'microphone/disable')
  // Bo counts as participating only if his stored state is `in` and a device reports the tag.
  // Without this line, `add` would invite him again.
  bo.say({ say: 'tag', tag: 'a' })
  // Participants who are in the call aren't invited again, and those who join later are muted like the others.
  await call(anna, 'add', { member: {}, newMember: { [bo.id]: '博文', [chen.id]: '晨曦' }, type: '10' })
  await call(chen, 'accept', { audio: 1, video: 0 })
  await call(anna, 'quit')
  await call(bo, 'quit')
  // The last participant leaves, which deletes the call. The others are `out` by then and get no
  // further packet.
  await call(chen, 'quit')

  // `JSON.stringify` puts integer keys in ascending order, so the order of the arguments doesn't
  // matter.
  const names = (...people: [Person, string][]) => JSON.stringify(Object.fromEntries(people.map(([{ id }, name]) => [id, name])))
  // Chen is invited, muted on joining because the call was muted before, and then sees Anna and Bo
  // leave.
  await expect.poll(() => chen.heard).toEqual([`910 ${names([bo, '博文'], [chen, '晨曦'], [anna, '安娜'])} a`, '925 a', '918 a', '918 a'])
  // `917` names only Chen, since Bo was already in the call. There's one `918`, for Anna: Bo had
  // left before Chen did.
  await expect.poll(() => bo.heard).toEqual([`910 ${names([bo, '博文'], [anna, '安娜'])} a`, '920 offer {"tag":"a","audio":1,"video":0}', '925 a', `917 ${names([chen, '晨曦'])} a`, '912 a', '918 a'])
  expect(stranger.heard).toEqual([])
  expect(await call(bo, 'accept')).toMatchObject(over)

  // Users can't be invited by somebody they have blocked, not even from a common group.
  const { data: groupId } = await anna.post('/group', { name: '读书会', idList: [bo.id, chen.id] })
  expect(groupId).toBeGreaterThan(0)
  await chen.request('DELETE', `/friend/blacklist/${anna.id}`)
  // Tag `a` can be used again because the first call was deleted. The block outweighs the common
  // group.
  expect(await call(anna, 'voice', { member: { [chen.id]: '晨曦' } })).toMatchObject({ message: '没有可以邀请的成员' })
})

it('rings a participant again whose app has restarted without leaving the call', async () => {
  const bo = await newPerson('博文')
  const anna = await newPerson('安娜', [bo])
  await anna.post('/webrtc/group/voice', { tag: 'c', member: { [bo.id]: '博文' } })
  await bo.post('/webrtc/group/accept', { tag: 'c', audio: 1, video: 0 })
  bo.say({ say: 'tag', tag: 'c' })
  const callAgain = () => anna.post('/webrtc/group/recall', { tag: 'c', uid: bo.id, type: '10', member: {} })
  // Refused while Bo's device still reports tag `c`.
  expect(await callAgain()).toMatchObject({ message: '对方网络不佳，请稍后再试' })
  // Clears the reported tag without quitting, so the stored state remains `in`, as after a crash.
  bo.say({ say: 'tag', tag: '' })
  // The socket message may be handled after the first request, so the recall is repeated until it
  // succeeds. Refused attempts send no packets.
  await expect.poll(callAgain).toMatchObject(agreed)
  // Bo gets the `927` notice as well as the new invitation, because he is still stored as `in`.
  await expect.poll(() => bo.heard.map(packet => packet.split(' ')[0])).toEqual(['910', '927', '910'])
})

it('doesn\'t end a call when another device of the participant declines it or sends a late signal', async () => {
  const bo = await newPerson('博文')
  const anna = await newPerson('安娜', [bo])
  // Signs the same user in a second time with another `cid`, which is what tells the answering
  // device from the others.
  const { data: { token } } = await bo.post('/dev/signIn', { userId: bo.id, cid: 'desk', kind: 'desktop' })
  const desk = server.phone(token)
  const elsewhere = { message: '已经在其他设备接听' }

  await anna.post('/webrtc/voice', { targetId: bo.id })
  await bo.post('/webrtc/accept', { targetId: anna.id })
  for (const path of ['reject', 'busy'])
    expect(await desk.post(`/webrtc/${path}`, { targetId: anna.id })).toMatchObject(elsewhere)
  // The signal passes only if the refused requests left the call and both members' states intact.
  expect(await bo.post('/webrtc/transmit/offer', { uid: anna.id, content: 'offer' })).toMatchObject(agreed)

  await anna.post('/webrtc/group/voice', { tag: 'b', member: { [bo.id]: '博文' } })
  await bo.post('/webrtc/group/accept', { tag: 'b', audio: 1, video: 0 })
  // `timeout` is included because an unanswered device may report it after the phone has joined.
  for (const path of ['reject', 'busy', 'timeout'])
    expect(await desk.post(`/webrtc/group/${path}`, { tag: 'b' })).toMatchObject(elsewhere)
  expect(await bo.post('/webrtc/group/transmit/offer', { tag: 'b', uid: anna.id, description: 'offer' })).toMatchObject(agreed)
})
