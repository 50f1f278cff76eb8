/*
 * Checks that accepting a friend request keeps writing to the database it started with, even if
 * another account signs in before the friend's record has loaded.
 */
import { expect, it, vi } from 'vitest'
import { agreeFriend, FindUserById } from '@/api/friend'
import { userCustomerInfo } from '@/api/login'
import { signInForTest } from '@/data/testAccount'
import { UserTable } from '@/db/contactTables'
import { ReplyTable } from '@/db/messageTables'
import { select } from '@/db/queries'
import { acceptFriend } from './acceptFriend'

vi.mock('@/api/friend')
vi.mock('@/api/login')

it('doesn\'t add a new friend to an account that has signed in meanwhile', async () => {
  await signInForTest(7, '林夏')
  vi.mocked(agreeFriend).mockResolvedValue({ code: 200, message: '', data: undefined, timestamp: 1000 })
  vi.mocked(userCustomerInfo).mockRejectedValue(new Error('not signed in'))
  // Switches accounts while `acceptFriend` is waiting, then fails, so the fallback record named 路人
  // is what gets stored.
  vi.mocked(FindUserById).mockImplementation(async () => {
    await signInForTest(9, '安娜')
    throw new Error('not signed in')
  })
  await acceptFriend(8, '路人')
  expect([await select(UserTable), await select(ReplyTable)]).toEqual([[], []])
})
