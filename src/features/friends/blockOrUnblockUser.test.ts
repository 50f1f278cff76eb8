/*
 * Tests how block lists loaded from the server combine with blocks made on this device, using
 * mocked replies.
 */
import { expect, it, vi } from 'vitest'
import { computed } from 'vue'
import { getBlackList as askServer } from '@/api/friend'
import { signInForTest } from '@/data/testAccount'
import { getBlackList, isBlockedByMe } from '@/session/blackList'
import { getItemOwnedBy } from '@/store/cache'
import { blockOrUnblockUser } from './blockOrUnblockUser'

vi.mock('@/api/friend')

it('knows blocked users even if the server sends only one of the two lists', async () => {
  await signInForTest(7, '林夏')
  vi.mocked(askServer).mockResolvedValue({ code: 200, message: '', data: { myBlackList: [{ id: 8, name: '路人' }] } })
  const shown = computed(() => isBlockedByMe(8))
  // Reading the value before loading makes `computed` cache false, so the later true also proves
  // that the list is reactive.
  expect(shown.value).toBe(false)
  await getBlackList()
  expect(shown.value).toBe(true)
})

it('keeps a new block when an older response arrives later', async () => {
  await signInForTest(9, '林夏')
  vi.mocked(askServer).mockImplementation(async () => {
    // This block finishes while the list request is pending, so the empty `myBlackList` returned
    // below is already out of date.
    await blockOrUnblockUser(8, true)
    return { code: 200, message: '', data: { myBlackList: [], friendBlackList: [{ id: 5, name: '路人' }] } }
  })
  await getBlackList()
  expect(isBlockedByMe(8)).toBe(true)
  // The other list in that same response is still stored.
  expect(getItemOwnedBy('blacklistedList', 9)).toEqual([5])
})
