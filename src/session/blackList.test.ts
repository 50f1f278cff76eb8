/*
 * Signs in a test user, has the mocked server answer without `friendBlackList`, and checks that
 * the id fetched in `myBlackList` still counts as blocked.
 */
import { expect, it, vi } from 'vitest'
import { getBlackList as askServer } from '@/api/friend'
import { signInForTest } from '@/data/testAccount'
import { getBlackList, isBlocked } from './blackList'

vi.mock('@/api/friend')

it('knows whom the user has blocked also where the server has no list of those who blocked the user', async () => {
  await signInForTest(7, '林夏')
  vi.mocked(askServer).mockResolvedValue({ code: 200, message: '', data: { myBlackList: [{ id: 8, name: '路人' }] } })
  await getBlackList()
  expect(isBlocked(8)).toBe(true)
})
