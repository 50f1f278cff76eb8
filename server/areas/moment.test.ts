import type { Phone, TestServer } from '../testing'
import type { MomentPost } from '@/wire/moment'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { HIDDEN_FROM_CHOSEN, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN } from '@/wire/moment'
import { startTestServer } from '../testing'

let server: TestServer
let lastNumber = 13500000000

beforeAll(async () => {
  server = await startTestServer()
})
afterAll(() => server.close())

interface Person { id: number, phone: Phone }

async function newPerson(name: string, friends: Person[] = []): Promise<Person> {
  const phone = server.phone()
  const { data: { user, token } } = await phone.post('/dev/user', { telephone: String(++lastNumber), name, friends: friends.map(({ id }) => id) })
  phone.token = token
  return { id: user.id, phone }
}

async function threeFriends() {
  const anna = await newPerson('安娜')
  const bo = await newPerson('博文', [anna])
  const chen = await newPerson('陈晨', [anna, bo])
  return { anna, bo, chen, stranger: await newPerson('路人') }
}

const timeline = async ({ phone }: Person): Promise<MomentPost[]> => (await phone.get('/moment/timeline/0')).data
async function say({ phone }: Person, text: string, visibleType = 0, visibleList?: number[]): Promise<number> {
  await phone.post('/moment', { type: 3, text, visibleType, metadata: JSON.stringify({ device: '手机', location: {}, visibleList }) })
  return (await phone.get('/moment/list/me/0')).data[0].id
}
const packets = async ({ phone }: Person) => (await phone.get('/message/lookup/offlineNew')).data.actionMessageList.filter(({ action }: { action: string }) => action.startsWith('50'))

it('shows each moment only to the friends whom its author has chosen, and never reveals that choice', async () => {
  const { anna, bo, chen, stranger } = await threeFriends()
  const choices: [string, number, number[] | undefined, Person[]][] = [
    ['公开', 0, undefined, [bo, chen]],
    ['私密', VISIBLE_TO_AUTHOR, undefined, []],
    ['部分可见', VISIBLE_TO_CHOSEN, [bo.id, stranger.id], [bo]],
    ['部分不可见', HIDDEN_FROM_CHOSEN, [bo.id], [chen]],
  ]
  for (const [text, visibleType, chosen, viewers] of choices) {
    const id = await say(anna, text, visibleType, chosen)
    for (const one of [bo, chen, stranger]) {
      const sees = viewers.includes(one)
      expect((await timeline(one)).some(moment => moment.id === id), `${text} in the timeline`).toBe(sees)
      expect((await one.phone.get(`/moment/list/other/${anna.id}/0`)).data.some((moment: MomentPost) => moment.id === id)).toBe(sees)
      const { code, data } = await one.phone.get(`/moment/${id}`)
      expect(code === 200, `${text} by its id`).toBe(sees)
      const { data: album } = await one.phone.get(`/album/friends?uid=${anna.id}`)
      expect(album.albums.some((post: { id: number }) => post.id === id), `${text} in the album`).toBe(sees)
      expect('album' in (await one.phone.get(`/album/detail?aid=${id}`)).data, `${text} in the album, by its id`).toBe(sees)
      await one.phone.post('/album/delete', { aid: id })
      expect((await anna.phone.get(`/moment/${id}`)).code, 'deleted by nobody else').toBe(200)
      expect(JSON.stringify(data) ?? '').not.toContain('visibleList')
      expect((await one.phone.post('/comment', { momentId: id, content: '你好', type: 0 })).code === 200).toBe(sees)
      expect((await packets(one)).some((packet: { sender: string }) => packet.sender === String(id)), `${text} told`).toBe(sees)
    }
  }

  await anna.phone.post(`/moment/rule/${chen.id}/0`)
  expect((await timeline(chen)).filter(({ uid }) => uid === anna.id)).toEqual([])
  await bo.phone.request('DELETE', `/friend/blacklist/${anna.id}`)
  expect((await timeline(bo)).filter(({ uid }) => uid === anna.id)).toEqual([])
  expect((await timeline(anna)).flatMap(({ commentList }) => commentList!).filter(({ uid }) => uid === bo.id)).toEqual([])
})

it('stores only the expected fields of pictures, so that nobody can break friends\' timelines', async () => {
  const { anna, bo } = await threeFriends()
  const post = (type: number, content: unknown) => anna.phone.post('/moment', { type, text: '看', visibleType: 0, metadata: 'null', content: JSON.stringify(content) })
  for (const [type, content] of [[4, [null]], [4, [{ bucket: 'album' }]], [0, [{ bucket: 'album', image: 'a.png' }]], [2, {}], [7, { bucket: 'album', image: 'a.png' }], [0, { bucket: 'album', image: '长'.repeat(1000) }]] as const)
    expect((await post(type, content)).code, JSON.stringify(content)).not.toBe(200)
  expect((await post(0, { bucket: 'album', image: 'a.png', tw: '480', more: 'x'.repeat(10_000) })).code).toBe(200)
  const [{ content }] = await timeline(bo)
  expect(JSON.parse(content!)).toEqual({ bucket: 'album', image: 'a.png', tw: 480, urlPath: expect.stringContaining('/file/album/a.png') })
  // A moment that names a private document as its picture gets no signed URL, so nobody can open the document.
  expect((await post(0, { bucket: 'storeOffline', image: 'card.png' })).code).toBe(200)
  expect(JSON.parse((await timeline(bo))[0].content!).urlPath).toMatch(/card\.png$/)
})

it('notifies those whom a comment concerns, keeps a deleted comment\'s position if it has replies, and lets only two users delete it', async () => {
  const { anna, bo, chen } = await threeFriends()
  const momentId = await say(anna, '早上好')
  await packets(anna)
  const { data: comment } = await bo.phone.post('/comment', { momentId, content: '早！', type: 0, uid: anna.id })
  const { data: reply } = await chen.phone.post('/comment', { momentId, content: '都早', type: 1, parentId: comment })
  const { data: like } = await bo.phone.post(`/comment/praise/${momentId}`, { momentId })
  expect((await bo.phone.post(`/comment/praise/${momentId}`, { momentId })).data).toBe(like)

  const told = async (one: Person) => (await packets(one)).filter(({ action }: { action: string }) => action === '502').map(({ content }: { content: string }) => Number(content))
  expect(await told(anna)).toEqual([comment, reply, like])
  expect(await told(bo)).toEqual([reply])
  expect(await told(chen)).toEqual([])

  const { data: answer } = await bo.phone.post('/comment', { momentId, content: '晚安', type: 1, parentId: reply })
  const { data: album } = await chen.phone.get(`/album/detail?aid=${momentId}`)
  expect(album.comments).toMatchObject([{ id: comment, comment: 2, comments: [{ id: reply }, { id: answer }] }])
  await bo.phone.request('DELETE', `/comment/${answer}`)

  const entries = async () => (await timeline(chen))[0].commentList!.map(({ id, uid, content, deleted }) => ({ id, uid, content, deleted }))
  expect((await chen.phone.request('DELETE', `/comment/${comment}`)).message).toBe('无权删除该评论')
  await anna.phone.request('DELETE', `/comment/${comment}`)
  expect(await entries()).toEqual([
    { id: comment, uid: bo.id, content: '', deleted: true },
    { id: reply, uid: chen.id, content: '都早', deleted: false },
    { id: like, uid: bo.id, content: undefined, deleted: false },
  ])
  expect((await anna.phone.post('/comment', { momentId, content: '?', type: 1, parentId: comment })).message).toBe('该评论已删除')
  expect((await anna.phone.request('DELETE', `/comment/${like}`)).code).toBe(500)
  await chen.phone.request('DELETE', `/comment/${reply}`)
  await bo.phone.request('DELETE', `/comment/${like}`)
  expect((await entries()).map(({ id }) => id)).toEqual([comment])
  expect((await bo.phone.request('DELETE', `/moment/${momentId}`)).message).toBe('只能删除自己的动态')
  await anna.phone.request('DELETE', `/moment/${momentId}`)
  expect((await bo.phone.get(`/comment/${comment}`)).code).toBe(500)
})

it('deletes the files of a deleted post or closed account, but not those that are still in use', async () => {
  const { anna, bo, chen } = await threeFriends()
  const upload = async ({ phone }: Person): Promise<{ name: string, url: string }> => {
    const body = new FormData()
    body.append('file', new Blob(['picture'], { type: 'image/png' }), 'a.png')
    return (await phone.post('/inner/file/upload/album', body)).data
  }
  const [ownFile, sharedFile, twiceUsedFile, lastFile] = [await upload(anna), await upload(anna), await upload(anna), await upload(anna)]
  const boFile = await upload(bo)
  const postMoment = async (...names: string[]): Promise<number> => {
    await anna.phone.post('/moment', { type: 4, text: '看', metadata: '{}', content: JSON.stringify(names.map(image => ({ bucket: 'album', image }))) })
    return (await anna.phone.get('/moment/list/me/0')).data[0].id
  }
  const postDynamic = async (...urls: string[]): Promise<number> => {
    await anna.phone.post('/momentNew/publishDynamic', { text: '', type: 'image', content: urls, visibleType: 0 })
    return (await anna.phone.get('/momentNew/meList?currentPage=1')).data.content[0].id
  }
  const remaining = async () => {
    const files = { ownFile, sharedFile, twiceUsedFile, lastFile, boFile }
    const statuses = await Promise.all(Object.values(files).map(async ({ url }) => (await fetch(url)).ok))
    return Object.keys(files).filter((_, index) => statuses[index])
  }
  const moment = await postMoment(ownFile.name, twiceUsedFile.name, boFile.name)
  const forwarded = await postDynamic(sharedFile.url)
  await postDynamic(twiceUsedFile.url, lastFile.url)
  await chen.phone.post('/message', { uid: bo.id, format: 66, content: JSON.stringify({ id: forwarded }) })

  await anna.phone.request('DELETE', `/moment/${moment}`)
  await anna.phone.get(`/momentNew/delMomentNew?momentId=${forwarded}`)
  expect(await remaining()).toEqual(['sharedFile', 'twiceUsedFile', 'lastFile', 'boFile'])
  await anna.phone.post('/user/unregister')
  expect(await remaining()).toEqual(['sharedFile', 'boFile'])
})

it('accepts at most a hundred comments by one user under a moment', async () => {
  const { anna, bo, chen } = await threeFriends()
  const momentId = await say(anna, '早上好')
  const comment = async ({ phone }: Person) => (await phone.post('/comment', { momentId, content: '早！', type: 0 })).message
  const messages: string[] = []
  for (let times = 0; times < 101; times++)
    messages.push(await comment(bo))
  expect(messages.indexOf('一条动态下最多评论100次')).toBe(100)
  expect(await comment(chen)).toBe('')
})
