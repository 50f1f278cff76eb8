/*
 * Tests friend requests, privacy settings, blocking, cancelled accounts and names through the HTTP
 * API. Each test creates its own people with unique telephone numbers, so the tests can share one
 * server without meeting each other's friendships or requests.
 */
import type { Phone, TestServer } from '../testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer
/**
 * Raised before each use, so the first person gets 13600000001 and no number occurs twice.
 */
let lastNumber = 13600000000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

interface Person {
  id: number
  telephone: string
  phone: Phone
}

/**
 * Signs up a user who is friends with the given people from the start, without any requests.
 */
async function newPerson(name: string, friends: Person[] = []): Promise<Person> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  return { id: user.id, telephone: user.telephone, phone }
}

/**
 * Returns the first person's profile as the second one sees it.
 */
const profileOf = async (person: Person, { phone }: Person) => (await phone.get(`/user/newUserInfo?fid=${person.id}`)).data
const ask = ({ phone }: Person, { id }: Person) => phone.post('/friend/apply/0', { id, message: '你好' })

it('makes two users friends when both ask, or when one accepts requests automatically', async () => {
  const [me, other, open] = [await newPerson('我'), await newPerson('他'), await newPerson('随和的人')]
  await ask(me, other)
  expect(await profileOf(other, me)).toMatchObject({ isFriend: false, isApply: true, telephone: '' })
  // Asking back must accept the waiting request instead of creating another: the list below holds
  // a single request, in state 1, accepted.
  await ask(other, me)
  expect(await profileOf(other, me)).toMatchObject({ isFriend: true, isApply: false, telephone: other.telephone })
  expect((await me.phone.get('/newFriend/list')).data.content.map(({ state }: { state: number }) => state)).toEqual([1])

  // Despite being a GET, this changes a setting: from now on, requests to this user are accepted
  // at once.
  await open.phone.get('/friend/setFriendVerify')
  await ask(me, open)
  expect(await profileOf(me, open)).toMatchObject({ isFriend: true })
})

it('hides users who don\'t want to be found by telephone number or from a group', async () => {
  const [leader, shy] = [await newPerson('群主'), await newPerson('害羞的人')]
  // Only this friend knows both others, so the leader and the shy user share a group without being
  // friends.
  const friend = await newPerson('朋友', [leader, shy])
  const { data: groupId } = await friend.phone.post('/group', { name: '散步', idList: [leader.id, shy.id] })
  const find = async () => (await leader.phone.get(`/user/find/${encodeURIComponent(shy.telephone)}`)).code
  const askAsMember = async (person: Person, group: number) => (await leader.phone.post('/friend/groupApply', { id: person.id, userKey: '0', groupId: group, message: '' })).message
  const askFromGroup = () => askAsMember(shy, groupId)

  expect(await find()).toBe(200)
  // Switches off being found by number; the same search that has just succeeded must now fail.
  await shy.phone.get('/friend/setPhoneAdd')
  expect(await find()).toBe(500)

  await shy.phone.get('/friend/setGroupAdd')
  expect(await askFromGroup()).toBe('对方不允许通过群聊添加好友')
  // Appoints the leader as a manager. Managers may ask members who have switched off requests from
  // the group, so the same call now succeeds.
  await friend.phone.post('/group/updateManage', { groupId, type: 0, manageList: [leader.id] })
  expect(await askFromGroup()).toBe('')

  // The app names group 0 for people from a meeting.
  const guest = await newPerson('参会人')
  // The guest belongs to no group, so the real group is refused while 0 skips the check for
  // membership.
  expect([await askAsMember(guest, groupId), await askAsMember(guest, 0)]).toEqual(['对方不在该群聊中', ''])
  await guest.phone.get('/friend/setGroupAdd')
  // The guest's own setting still applies to group 0, where the leader's role as a manager of
  // another group doesn't help.
  expect(await askAsMember(guest, 0)).toBe('对方不允许通过群聊添加好友')
})

it('deletes the greetings of a user who is blocked afterwards', async () => {
  const [me, other] = [await newPerson('我'), await newPerson('他')]
  const { userKey } = await profileOf(me, other)
  await other.phone.post('/userGreet/addGreet', { userKey, content: '你好' })
  const total = async () => (await me.phone.get('/userGreet/greetTotal')).data.total
  expect(await total()).toBe(1)
  // In this API, DELETE adds someone to the block list.
  await me.phone.request('DELETE', `/friend/blacklist/${other.id}`)
  expect(await total()).toBe(0)
})

it('removes a cancelled account\'s friend requests and friendships', async () => {
  const [me, gone] = [await newPerson('我'), await newPerson('他')]
  // The request must be waiting before the account is cancelled, so that there is something to
  // remove.
  await ask(gone, me)
  await gone.phone.post('/user/unregister')
  expect((await me.phone.post('/friend/accept', { uid: gone.id })).message).toBe('该申请已失效')
  expect((await me.phone.get('/newFriend/list')).data.content).toEqual([])
  expect((await me.phone.get('/account/data')).data.friendList).toEqual([])
})

it('rejects names that are blank or contain half a character', async () => {
  const me = await newPerson('我')
  const friend = await newPerson('朋友', [me])
  const rename = async (name: string) => (await friend.phone.request('PATCH', '/user/name', { name })).code
  const shown = async () => (await me.phone.get('/account/data')).data.friendList[0].name
  // The first name has visible text only after 16 spaces, and the second is half of a surrogate
  // pair. Both must fail and leave the old name in the friend's list.
  expect([await rename(`${' '.repeat(16)}x`), await rename('\uD83D'), await shown()]).toEqual([500, 500, '朋友'])
  // The emoji takes two UTF-16 units, so the name has 17. A cut after 16 would keep half of it, so
  // the emoji must go entirely, leaving the 15 letters.
  expect([await rename(`${'a'.repeat(15)}😀`), await shown()]).toEqual([200, 'a'.repeat(15)])
})
