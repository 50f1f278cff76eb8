import type { MomentPost } from '@/wire/moment'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { getFzList as ask } from '@/api/moment'
import { deleteCommentOrLike, deleteMoment, deleteMomentsAfterBlocking, findMomentComment, getFzList, insertComment, insertFzList, updateComment } from '@/data/moments'
import { storeAccountData } from '@/data/storeAccountData'
import { signInForTest } from '@/data/testAccount'
import { useTimelinePager } from './timeline'

vi.mock('@/api/moment', async original => ({ ...await original<object>(), getFzList: vi.fn() }))

let me = 10
const FRIEND = 2
const post = (id: number, uid = FRIEND, likes: number[] = []): MomentPost => ({
  id,
  uid,
  type: 3,
  text: `第${id}条`,
  metadata: '{}',
  createTime: id * 1000,
  commentList: likes.map(like => ({ id: like, momentId: id, uid: 3, type: 2, createTime: id * 1000 })),
})

/** Simulates the server's next response, and changes that happen before it arrives. */
function mockResponse(data: MomentPost[], countPage: number, meanwhile?: () => Promise<unknown>) {
  vi.mocked(ask).mockImplementationOnce(async () => {
    await meanwhile?.()
    return { code: 200, message: '', data, countPage, page: { countPage } }
  })
}

const listIds = async () => (await getFzList()).map(({ id, commentList }) => [id, ...commentList.map(entry => entry.id)])

function open() {
  const scope = effectScope()
  const timeline = scope.run(() => useTimelinePager())!
  return { timeline, settled: () => vi.waitFor(() => expect(timeline.loading.value).toBe(false)), scope }
}

beforeEach(async () => {
  await signInForTest(++me, '我')
  await storeAccountData({ friendList: [{ id: FRIEND, name: '朋友' }], momentBlackedList: [FRIEND], momentIgnoredList: [] })
  await insertFzList([post(5, FRIEND, [50, 51]), post(4), post(3, me), post(2), post(1), post(9, 99)])
})

it('deletes what the server no longer has, but nothing that was added during the request', async () => {
  mockResponse([post(5, FRIEND, [51]), post(2)], 2, async () => {
    await insertFzList([post(6)])
    await insertComment([{ id: 52, momentId: 5, uid: me, type: 2, createTime: 1 }])
  })
  const { timeline, settled, scope } = open()
  await vi.waitFor(async () => expect(await listIds()).toEqual([[6], [5, 51, 52], [3], [2], [1]]))
  await settled()
  expect(timeline.isComplete.value).toBe(false)

  mockResponse([], 2)
  await timeline.more()
  expect(await listIds()).toEqual([[6], [5, 51, 52], [3], [2]])
  expect(timeline.isComplete.value).toBe(true)
  scope.stop()
})

it('doesn\'t restore what was deleted during the request', async () => {
  const OTHER = 4
  await storeAccountData({ friendList: [{ id: FRIEND, name: '朋友' }, { id: OTHER, name: '旧友' }] })
  await insertFzList([post(7, OTHER), post(8, me)])
  const answer = [post(8, me), post(7, OTHER), post(5, FRIEND, [50, 51]), post(4)]
  mockResponse(answer, 1, async () => {
    await deleteCommentOrLike(50)
    await updateComment(51)
    await deleteMoment(8)
    await deleteMomentsAfterBlocking(OTHER)
  })
  const { settled, scope } = open()
  await settled()
  await vi.waitFor(async () => expect(await listIds()).toEqual([[5, 51], [4], [3]]))
  expect((await findMomentComment(51))?.deleted).toBe(1)
  scope.stop()
})

it('deletes the moments of an author whom the server no longer includes', async () => {
  await insertFzList(Array.from({ length: 130 }, (_, at) => post(100 + at)))
  mockResponse([], 0)
  const { settled, scope } = open()
  await settled()
  await vi.waitFor(async () => expect(await listIds()).toEqual([[3]]))
  scope.stop()
})

it.each(['counts its pages', 'repeats the last one'])('skips and repeats no moment after others were deleted and a request has failed (the server %s)', async (way) => {
  let onServer = [...Array.from({ length: 61 }, (_, at) => post(200 - at)), post(3, me)]
  vi.mocked(ask).mockImplementation(async (page = 0) => {
    const pages = Math.ceil(onServer.length / 20)
    const countPage = way === 'counts its pages' ? pages : Infinity
    const start = Math.min(page, pages - 1) * 20
    return { code: 200, message: '', data: onServer.slice(start, start + 20), countPage, page: { countPage } }
  })
  const { timeline, scope } = open()
  await vi.waitFor(() => expect(timeline.items.value[0]?.last?.id).toBe(181))
  const remove = async (...ids: number[]) => {
    onServer = onServer.filter(({ id }) => !ids.includes(id))
    await Promise.all(ids.map(id => deleteMoment(id)))
  }
  await remove(195)
  await timeline.more()
  await timeline.more()
  await remove(170, ...Array.from({ length: 24 }, (_, at) => 194 - at))
  vi.mocked(ask).mockRejectedValueOnce(new Error('offline'))
  await timeline.more()
  expect(timeline.isComplete.value).toBe(false)
  await timeline.more()
  expect(timeline.isComplete.value).toBe(true)
  expect((await Promise.all(timeline.items.value.map(range => getFzList(range)))).flat().map(({ id }) => id)).toEqual(onServer.map(({ id }) => id))
  scope.stop()
})

it('continues with stored moments when the server can\'t be reached', async () => {
  await insertFzList(Array.from({ length: 45 }, (_, at) => post(100 + at)))
  vi.mocked(ask).mockRejectedValue(new Error('offline'))
  const { timeline, settled, scope } = open()
  await nextTick()
  await vi.waitFor(() => expect(timeline.items.value[0]?.last?.id).toBe(125))
  await settled()
  await timeline.more()
  await timeline.more()
  expect(timeline.failed.value).toBe(false)
  await timeline.more()
  expect([timeline.failed.value, timeline.isComplete.value]).toEqual([true, false])
  const stretches = await Promise.all(timeline.items.value.map(stretch => getFzList(stretch)))
  expect(stretches.map(({ length }) => length)).toEqual([20, 20, 10])
  expect(stretches.flat().map(({ id }) => id)).toEqual((await getFzList()).map(({ id }) => id))
  scope.stop()
})
