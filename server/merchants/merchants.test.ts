/*
 * Tests the merchant and review routes over HTTP against one running server, from application and
 * approval to search and account removal. Two signed-in phones play the parts: the owner applies,
 * and the guest stands for everybody else. The helpers upload pictures, build a valid form and
 * read the lists, so that a test spreads the form and changes only what it is about. Approval goes
 * through a development route, since owners can't approve.
 */
import type { Phone, TestServer } from '../testing'
import type { StoreApplication, StoreRecord } from '@/wire/merchants'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { startTestServer } from '../testing'

let server: TestServer
let owner: Phone
let guest: Phone

beforeAll(async () => {
  server = await startTestServer()
}, 60_000)
// Signs in after the reset, so that both tokens are issued in the state that the test starts from.
// The ids matter: the first test sends uid 5, the guest's, as the owner.
beforeEach(async () => {
  await server.phone().post('/dev/reset')
  const signedIn = async (userId: number) => server.phone((await server.phone().post('/dev/signIn', { userId })).data.token);
  [owner, guest] = [await signedIn(3), await signedIn(5)]
})
afterAll(() => server.close())

async function send(phone: Phone, folder = 'storeOffline', type = 'image/png') {
  const body = new FormData()
  // Random content gives each upload different bytes. It is no real image; only the type says so.
  body.append('a.png', new Blob([String(Math.random())], { type }), 'a.png')
  const { data } = await phone.post(`/inner/file/upload/${folder}`, body)
  return { ...data, path: `/${data.bucket}/${data.name}` } as { url: string, path: string }
}

/**
 * Uploads six pictures as the given phone, because a form is accepted only with its sender's own.
 * The first three become the avatar and the two card sides, the other three the album.
 */
async function form(phone: Phone) {
  const pictures = await Promise.all(Array.from({ length: 6 }, () => send(phone)))
  const [avatarImg, cardImgFront, cardImgReverse, ...photoAlbumList] = pictures.map(({ path }) => path)
  return {
    storeName: '明远书屋',
    storeNature: 0,
    storeType: 4,
    openHoursStart: '09:00',
    openHoursEnd: '21:00',
    storePhone: '057188001234',
    pname: '浙江省',
    cityname: '杭州市',
    adname: '西湖区',
    detailAddress: '青湖巷1号',
    lng: '120.155',
    lat: '30.272',
    introduce: '一家安静的小书店，周末有读书会，茶水自取，欢迎带着孩子一起来这里坐一个下午。',
    avatarImg,
    cardImgFront,
    cardImgReverse,
    businessLicense: '',
    photoAlbumList,
  }
}

const mine = async (phone: Phone): Promise<StoreApplication[]> => (await phone.get('/store/enterList')).data
const named = async (phone: Phone, storeName: string): Promise<StoreRecord[]> => (await phone.post('/store/storeNearby', { storeName, lat: 30.272, lng: 120.155 })).data.storeVo
/**
 * An empty auditIdea approves the application; a text refuses it and is kept as the reason.
 */
const decide = (id: number, auditIdea = '') => server.phone().post('/dev/merchants', { id, auditIdea })
/**
 * Fetches without a phone's token, so the address alone decides whether the file opens.
 */
const opens = async (address: string) => (await fetch(address)).ok

it('shows documents only to the owner and the reviewers, and keeps them when the merchant changes', async () => {
  // The four fields after the form must have no effect: the shop still has to wait, belong to the
  // owner and lack a score.
  await owner.post('/store/storeEnter', { ...await form(owner), state: 1, auditIdea: 'x', uid: 5, score: '5.0' })
  const [applied] = await mine(owner)
  expect(applied).toMatchObject({ state: 0, auditIdea: '', score: '' })
  expect((await guest.get(`/store/getStoreInfo?storeId=${applied.id}`)).code).not.toBe(200)
  await decide(applied.id)

  const { data } = await guest.get(`/store/getStoreInfo?storeId=${applied.id}`)
  // Searches the names of the fields, not their values, so even an empty document field in the
  // guest's answer fails the test.
  expect(Object.keys(data).filter(name => /card|license|state|audit|uid/i.test(name))).toEqual([])
  expect(await opens(data.avatarImg)).toBe(true)
  // The second address is the same one without its query, which shows that the file can't be had
  // by its path alone.
  expect([await opens(applied.cardImgFront), await opens(applied.cardImgFront.split('?')[0])]).toEqual([true, false])
  // One hour in milliseconds. The old address has to stop working, while the list read afterwards
  // contains one that opens.
  await server.phone().post('/dev/clock', { ms: 3_600_000 })
  expect(await opens(applied.cardImgFront)).toBe(false)

  const [joined] = await mine(owner)
  // Sends the record back as the app received it, with its id and full picture addresses instead
  // of upload paths. Those must still count as the shop's own pictures.
  await owner.post('/store/storeEnter', { ...joined, storeName: '明远书店' })
  const [changed] = await mine(owner)
  expect([changed.storeName, changed.state, await opens(changed.cardImgFront), changed.photoAlbumList]).toEqual(['明远书店', 0, true, joined.photoAlbumList])
  // The search text is part of both the old and the new name, so the empty result comes from the
  // shop waiting again, not from the renaming.
  expect(await named(guest, '明远')).toEqual([])
})

it('deletes merchants and their documents when the owner cancels the account', async () => {
  await owner.post('/store/storeEnter', await form(owner))
  const [applied] = await mine(owner)
  await decide(applied.id)
  // Checks first that the shop is found and the card opens; otherwise the zero and false after the
  // removal would prove nothing.
  expect([(await named(guest, '明远')).length, await opens(applied.cardImgFront)]).toEqual([1, true])
  await owner.post('/user/unregister')
  expect([(await named(guest, '明远')).length, await opens(applied.cardImgFront)]).toEqual([0, false])
})

it('rejects changes to other users\' merchants, other users\' pictures, and self-approval', async () => {
  await owner.post('/store/storeEnter', await form(owner))
  const [{ id }] = await mine(owner)
  // Uses the guest's own pictures, so that the form is valid and only the foreign id can be the
  // reason for refusal.
  const theirs = await form(guest)
  const refused = [
    await guest.post('/store/updateState', { id, state: 3 }),
    await guest.post('/store/storeEnter', { ...theirs, id }),
    await owner.post('/store/updateState', { id, state: 1 }),
    await guest.post('/store/storeEnter', { ...theirs, cardImgFront: (await send(owner)).path }),
    await owner.post('/store/storeEnter', { ...await form(owner), photoAlbumList: ['/storeOffline/nowhere.png', '../../journal', 'x'] }),
    await owner.post('/store/storeEnter', { ...await form(owner), introduce: '太短' }),
    await owner.post('/store/storeEnter', { ...await form(owner), lat: '89.9' }),
  ]
  // Compares whole lists of booleans, so a failure shows by its position which request was
  // accepted.
  expect(refused.map(({ code }) => code === 200)).toEqual(refused.map(() => false))
  // The owner still has the one shop from the start and the guest none: no refused request has
  // added one.
  expect([(await mine(owner)).length, (await mine(guest)).length]).toEqual([1, 0])
})

it('treats a repeated application with small changes as the same one, but another branch as a new one', async () => {
  const first = await form(owner)
  await owner.post('/store/storeEnter', first)
  // Name and position are unchanged, so this updates the waiting shop. The later request moves lng
  // from 120.155 to 120.2 and counts as another shop.
  await owner.post('/store/storeEnter', { ...first, openHoursEnd: '22:00' })
  expect((await mine(owner)).map(({ openHoursEnd }) => openHoursEnd)).toEqual(['22:00'])
  await owner.post('/store/storeEnter', { ...first, lng: '120.2' })
  expect(await mine(owner)).toHaveLength(2)
})

it('allows owners only the state changes meant for them', async () => {
  await owner.post('/store/storeEnter', await form(owner))
  const [{ id }] = await mine(owner)
  const move = async (state: number) => (await owner.post('/store/updateState', { id, state })).code === 200
  expect(await move(3)).toBe(false)
  await decide(id, '照片不清楚')
  expect((await mine(owner))[0]).toMatchObject({ state: 2, auditIdea: '照片不清楚' })
  // A refused shop may be sent again with its id, which makes it wait for a new decision.
  await owner.post('/store/storeEnter', { ...(await mine(owner))[0] })
  await decide(id)
  expect([await named(guest, '明远')].flat()).toHaveLength(1)
  // The moves run in order, each from the state that the last one left. The joined shop can't be
  // set to 1 again, goes to 3, can't return to 1 by itself, goes to 0, and is refused a second 0
  // because it is waiting already.
  expect([await move(1), await move(3), await move(1), await move(0), await move(0)]).toEqual([false, true, false, true, false])
  expect(await named(guest, '明远')).toEqual([])
})

it('reveals nothing about the author of an anonymous review', async () => {
  const picture = await send(guest, 'evaluate')
  const say = (anonymity: number, more = {}) => guest.post('/storeEvaluate/addEvaluate', { storeId: 2, title: '', content: '好', score: '4.0', contentFile: [{ type: 0, image: picture.path }], anonymity, ...more })
  // The anonymous review is sent first, yet the list below is expected to begin with the named
  // one: newest first.
  expect([(await say(1)).code, (await say(0)).code]).toEqual([200, 200])
  const { data } = await owner.get('/storeEvaluate/list?storeId=2&currentPage=0')
  expect(data.totalElements).toBe(2)
  expect(data.content.map(({ userName, userAvatar }: { userName: string, userAvatar: string }) => [userName !== '', userAvatar !== ''])).toEqual([[true, true], [false, false]])
  expect(await opens(data.content[0].contentImgList[0].image)).toBe(true)
  // One fault each: a score above 5, a merchant that doesn't exist, and a file that the guest
  // hasn't uploaded.
  const refused = [await say(0, { score: '6.0' }), await say(0, { storeId: 99_999 }), await say(0, { contentFile: [{ type: 0, image: '/evaluate/sea.mp4' }] })]
  expect(refused.map(({ code }) => code === 200)).toEqual([false, false, false])
})

it('finds merchants with and without a position, and lists each once across pages', async () => {
  const ask = async (more: object) => (await guest.post('/store/storeNearby', { synthesisSearch: 0, typeSearch: 0, storeName: '', currentPage: 1, ...more })).data
  const near = await ask({ lat: 30.272, lng: 120.155 })
  const distances = near.storeVo.map(({ distance }: StoreRecord) => distance)
  // Sorts a copy, because sort works in place and would otherwise compare the list with itself.
  expect(distances).toEqual([...distances].sort((one, other) => one - other))
  const everywhere = await Promise.all([1, 2, 3, 4].map(currentPage => ask({ lat: '', lng: '', currentPage })))
  const ids = everywhere.flatMap(({ storeVo }) => storeVo.map(({ id }: StoreRecord) => id))
  // A merchant lost between two pages would make the set smaller than the total. The empty fourth
  // page shows that the first three hold them all.
  expect([new Set(ids).size, everywhere[3].storeVo]).toEqual([near.totalElements, []])
  expect(everywhere[0].storeVo[0].distance).toBeUndefined()
  const best = await ask({ synthesisSearch: 2 })
  expect(best.storeVo[0].score).toBe('5.0')
})
