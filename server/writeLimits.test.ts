/*
 * Checks against a running server that users who store too much are refused, while other users can
 * still write. The first test uses up a user's limit with messages and moves the server's clock to
 * get past the hourly limit; the second does it with two ways of uploading an avatar. Both share
 * one server, so they fill up different users: 5 in the first, 7 and 8 in the second.
 */
import type { Phone } from './testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from './testing'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => void (server = await startTestServer()))
afterAll(() => server.close())

it('limits how much one user can store, without limiting others', async () => {
  const phoneOf = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token)
  const [greedy, other] = [await phoneOf(5), await phoneOf(6)]
  // The character takes three bytes in UTF-8, so a message of the default length has about 597,000
  // bytes.
  const write = async (phone = greedy, length = 199_000) => (await phone.post('/message', { uid: 1, format: 0, title: '', content: '海'.repeat(length) })).message
  const isRefused = async (length?: number) => await write(greedy, length) === '操作过于频繁，请稍后再试'
  let times = 0
  // The limit must allow 41 to 60 of these messages; the check inside also ends the loop if no
  // refusal comes.
  while (!await isRefused())
    expect(times++).toBeLessThan(60)
  expect(times).toBeGreaterThan(40)
  expect((await greedy.get('/user/getUserInfo')).code).toBe(200)
  // Receiving still works when the user's limit is used up.
  for (let length = 100_000; length > 1; length /= 2) {
    // Ever shorter messages use up the rest into which a long one no longer fits. `times` counts
    // on from the first loop, so 100 is the bound for both together.
    while (!await isRefused(length))
      expect(times++).toBeLessThan(100)
  }
  expect((await greedy.post('/message/receive/1?action=0')).code).toBe(200)
  expect(await write(other)).not.toMatch('频繁')
  const waitAnHour = () => other.post('/dev/clock', { ms: 3600_000 })
  await waitAnHour()
  expect(await write()).not.toMatch('频繁')
  // A user at the hourly limit reaches the daily one within a few hours.
  for (let hours = 0; hours < 4; hours++) {
    while (!await isRefused())
      expect(times++).toBeLessThan(400)
    await waitAnHour()
  }
  // Another hour has passed since the last refusal, so the hourly limit can't be the reason for
  // this one.
  expect(await isRefused()).toBe(true)
})

it('charges users for what their requests store for others, however it is sent', async () => {
  const signIn = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token)
  const avatar = await (await fetch(`${server.origin()}/file/user-icon/3`)).blob()
  const uploads: [userId: number, path: (phone: Phone) => Promise<[string, Record<string, string>]>][] = [
    [7, async () => ['/file/user-icon/7', {}]],
    [8, async (phone) => {
      const { parameters } = (await phone.get('/file/upload/sign?bucket=user-icon&name=8')).data
      return ['/file/upload/signed', parameters]
    }],
  ]
  for (const [userId, prepare] of uploads) {
    await server.phone().post('/dev/fill', { userId, friends: 1000 })
    const phone = await signIn(userId)
    let [times, message] = [0, '']
    // An accepted upload leaves the message empty, so the loop ends at the first refusal, or after
    // 300 uploads without one.
    while (!message && times++ < 300) {
      const [path, fields] = await prepare(phone)
      const form = new FormData()
      Object.entries(fields).forEach(([name, value]) => form.append(name, value))
      form.append('file', avatar, 'a.png')
      message = (await phone.post(path, form)).message
    }
    // The user id is compared along with the message so that a failure shows which way of
    // uploading it was.
    expect([userId, message]).toEqual([userId, '操作过于频繁，请稍后再试'])
    expect(times).toBeGreaterThan(30)
  }
})
