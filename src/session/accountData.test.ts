/*
 * Checks when the first load of an account's data fills the tables and when it counts as done.
 * Both requests are mocked, and each test signs in afresh with the `_FILLED` flag of `ME` removed,
 * so `loadAccountData` starts as on a device without contacts. The results are read back from the
 * tables and from the flag.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { getData, getDataSecond } from '@/api/account'
import { signInForTest } from '@/data/testAccount'
import { FriendTable, MemeberTable } from '@/db/contactTables'
import { select } from '@/db/records'
import { terminate } from '@/db/session'
import { getItem, removeItem, setItem } from '@/store/cache'
import { isFilled, loadAccountData } from './accountData'

vi.mock('@/api/account')

const ME = 7
const reply = (data: object) => ({ code: 200, message: '', data })
const people = (count: number) => Array.from({ length: count }, (_, at) => ({ id: at + 1, name: `朋友${at + 1}` }))
const members = people(5000).map(({ id: uid, name }) => ({ uid, name, groupId: 1 }))

beforeEach(async () => {
  removeItem(`${ME}_FILLED`)
  await signInForTest(ME, '林夏')
  vi.mocked(getData).mockResolvedValue(reply({ friendList: people(3000) }))
  // The first member is listed twice, so 5001 entries arrive and 5000 rows must remain.
  vi.mocked(getDataSecond).mockResolvedValue(reply({ groupList: [{ id: 1, uid: 1, name: '群聊', memberList: [...members, members[0]] }] }))
  // Vitest runs a function returned from `beforeEach` after the test, so this ends each test's
  // session.
  return terminate
})

it('keeps large lists whole, and leaves them alone afterwards', async () => {
  await loadAccountData(ME)
  expect(await select(FriendTable)).toHaveLength(3000)
  expect(await select(MemeberTable)).toHaveLength(5000)

  // The second load still asks the server, but the flag makes it return before storing. Otherwise
  // this empty list could reach the table.
  vi.mocked(getData).mockResolvedValue(reply({ friendList: [] }))
  await loadAccountData(ME)
  expect(await select(FriendTable)).toHaveLength(3000)
})

it('isn\'t done while a half is missing, or when the sign-in ends in between', async () => {
  vi.mocked(getDataSecond).mockRejectedValueOnce(new Error('no answer'))
  await expect(loadAccountData(ME)).rejects.toThrow('no answer')
  expect(isFilled(ME)).toBe(false)

  // The session ends while the second request is under way, after `loadAccountData` has taken its
  // database. Storing must then fail, and the flag, which is set only after storing, stays
  // missing.
  vi.mocked(getDataSecond).mockImplementationOnce(async () => {
    await terminate()
    return reply({})
  })
  await expect(loadAccountData(ME)).rejects.toThrow()
  expect(getItem(`${ME}_FILLED`)).toBeUndefined()
})

it('knows that a browser has cleared them with the file', async () => {
  const other = 8
  // The flag is there before this user's first sign-in, which must not trust it. After the second
  // sign-in it must still count.
  setItem(`${other}_FILLED`, true)
  await signInForTest(other, '周行')
  expect(isFilled(other)).toBe(false)
  setItem(`${other}_FILLED`, true)
  await terminate()
  await signInForTest(other, '周行')
  expect(isFilled(other)).toBe(true)
})
