import type { TestServer } from '../testing'
import type { DynamicPost } from '@/api/dynamics'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.end())

async function signIn(userId: number) {
  const { data } = await server.phone().post('/dev/signIn', { userId })
  return server.phone(data.token)
}

it('counts who follows whom from both sides, and lets nobody follow who was shut out', async () => {
  const [me, other] = [await signIn(21), await signIn(22)]
  const follow = (phone: typeof me, followUid: number) => phone.post('/userAnchorRelation/addUserAnchor', { followUid })
  const seen = async (phone: typeof me, fid: number) => (await phone.get(`/user/newUserInfo?fid=${fid}`)).data
  await follow(me, 22)
  await follow(me, 22)
  expect(await seen(me, 22)).toMatchObject({ eachOther: 0, friendIsFans: false, userFansNum: 1 })
  expect(await seen(other, 21)).toMatchObject({ eachOther: 2, friendIsFans: true, userFollowNum: 1 })
  await follow(other, 21)
  expect(await seen(me, 22)).toMatchObject({ eachOther: 1 })
  expect((await me.get('/userAnchorRelation/relationCount')).data).toEqual({ mutualFollowCount: 1, followCount: 1, fansCount: 1 })
  expect((await follow(me, 21)).code).toBe(500)

  await me.post('/userAnchorRelation/delUserAnchor', { followUid: 22 })
  await other.ask('DELETE', '/friend/blacklist/21')
  expect((await follow(me, 22)).message).toBe('您已被对方拉黑')
})

it('shows somebody\'s posts to all but those who don\'t want to see each other', async () => {
  const [author, viewer] = [await signIn(2), await signIn(1)]
  const posts = async (): Promise<DynamicPost[]> => (await viewer.get('/momentNew/otherUserList?fid=2&currentPage=1')).data.content
  const own = (await author.get('/momentNew/meList?currentPage=1')).data
  expect(own.totalElements).toBeGreaterThan(3)
  expect(await posts()).toHaveLength(own.totalElements)
  const [picture] = (await posts()).flatMap(({ content }) => content)
  expect((await fetch(picture)).headers.get('content-type')).toBe('image/png')

  for (const [phone, path] of [[viewer, '/moment/rule/2/1'], [author, '/moment/rule/1/0']] as const) {
    await phone.post(path)
    expect(await posts()).toEqual([])
    expect((await viewer.get('/user/newUserInfo?fid=2')).data.isDynamic).toBe(false)
    await phone.ask('DELETE', path)
    expect(await posts()).not.toEqual([])
  }
})
