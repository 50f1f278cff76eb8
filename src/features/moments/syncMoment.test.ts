import type { MomentPost } from '@/wire/moment'
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/api/client'
import { getFzD } from '@/api/moment'
import { findMoment, insertComment, insertFzList } from '@/data/moments'
import { signInForTest } from '@/data/testAccount'
import { syncMoment } from './syncMoment'

vi.mock('@/api/moment', async original => ({ ...await original<object>(), getFzD: vi.fn() }))

const entry = (id: number) => ({ id, momentId: 5, uid: 3, type: 1, content: '早', createTime: id })
const post = (...entries: number[]): MomentPost => ({ id: 5, uid: 2, type: 3, text: '山顶', metadata: '{}', createTime: 5, commentList: entries.map(entry) })

it('removes comments that the server no longer has, but keeps those added during the request', async () => {
  await signInForTest(10, '我')
  await insertFzList([post(50, 51)])
  vi.mocked(getFzD).mockImplementationOnce(async () => {
    await insertComment([entry(53)])
    return { code: 200, message: '', data: post(51, 52) }
  })
  expect(await syncMoment(5)).toBe(true)
  expect((await findMoment(5))?.commentList.map(({ id }) => id)).toEqual([51, 52, 53])

  vi.mocked(getFzD).mockRejectedValueOnce(new ApiError('', 0))
  await expect(syncMoment(5)).rejects.toThrow()
  expect(await findMoment(5)).toBeDefined()

  vi.mocked(getFzD).mockRejectedValueOnce(new ApiError('该动态已删除或不可见', 500))
  expect(await syncMoment(5)).toBe(false)
  expect(await findMoment(5)).toBeUndefined()
})
