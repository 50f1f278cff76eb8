/*
 * Checks how contacts and groups get from the two account requests into the database, first as a
 * complete initial load and later as refreshes that write only differences. `getData` supplies the
 * friends and mute settings, `getDataSecond` the groups, and each test changes these replies
 * between calls. The `_FILLED` item marks a user's data as completely stored, so several tests
 * check when it may be set or believed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { getData, getDataSecond } from '@/api/account'
import { findGroups } from '@/data/people/groups'
import { setUserAlias } from '@/data/people/users'
import { signInForTest } from '@/data/testAccount'
import { FriendTable, MemeberTable, UserTable } from '@/db/contactTables'
import { terminate } from '@/db/currentDatabase'
import { ReplyTable } from '@/db/messageTables'
import { insert, select } from '@/db/queries'
import { onAnyTableChanged } from '@/db/tableChanges'
import { getItem, removeItem, setItem } from '@/store/cache'
import { fetchAndStoreInitialData, hasStoredContacts, refreshContactsAndGroupsWhenDue } from './syncAccount'

vi.mock('@/api/account')

const ME = 7
const reply = (data: object) => ({ code: 200, message: '', data })
const people = (count: number) => Array.from({ length: count }, (_, at) => ({ id: at + 1, name: `朋友${at + 1}` }))
const members = people(5000).map(({ id: uid, name }) => ({ uid, name, groupId: 1 }))

beforeEach(async () => {
  // A mark left by an earlier test would make the contacts count as stored already.
  removeItem(`${ME}_FILLED`)
  await signInForTest(ME, '林夏')
  vi.mocked(getData).mockResolvedValue(reply({ friendList: people(3000) }))
  // The first member appears twice, so 5001 entries must end up as 5000 rows.
  vi.mocked(getDataSecond).mockResolvedValue(reply({ groupList: [{ id: 1, uid: 1, name: '群聊', memberList: [...members, members[0]] }] }))
  // Vitest calls the function returned here after each test, which closes the database.
  return terminate
})

it('stores large lists completely and doesn\'t overwrite them afterwards', async () => {
  await fetchAndStoreInitialData(ME)
  expect(await select(FriendTable)).toHaveLength(3000)
  expect(await select(MemeberTable)).toHaveLength(5000)

  // If this empty list were stored, the 3000 friends would disappear.
  vi.mocked(getData).mockResolvedValue(reply({ friendList: [] }))
  await fetchAndStoreInitialData(ME)
  expect(await select(FriendTable)).toHaveLength(3000)
})

it('applies changes from other devices without undoing local ones', async () => {
  // Type 1 mutes a user and type 2 a group, so this mutes the chat with user 2 and group 1.
  const muted = [{ targetId: 2, type: 1 }, { targetId: 1, type: 2 }]
  vi.mocked(getData).mockResolvedValue(reply({ friendList: people(3), bothList: [], contactList: [], silentNotificationList: muted }))
  const db = await signInForTest(9, '安娜')
  await fetchAndStoreInitialData(9)
  // These chats already match the mute settings above, so the first refresh has nothing to change.
  await insert(ReplyTable, [1, 2, 3].map(sender => ({ type: 'chat', sender, name: '', disturb: sender === 2, remove: 0 })))
  await insert(ReplyTable, [{ type: 'group', sender: 1, name: '群聊', disturb: 1, remove: 0 }])
  // Only these functions are faked; other scheduling stays real, so that asynchronous database
  // work can finish.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] })
  const look = () => {
    // Skips 10,000 seconds, so that the next refresh is due.
    vi.advanceTimersByTime(1e7)
    return refreshContactsAndGroupsWhenDue()
  }
  try {
    const written = new Set<string>()
    const unheard = onAnyTableChanged(tables => tables.forEach(table => written.add(table)))
    await look()
    // An unchanged reply must not write to any table.
    expect([...written]).toEqual([])
    unheard()

    // Remarks, an ended friendship, muted and unmuted chats, a group left and one created
    vi.mocked(getData).mockResolvedValue(reply({ friendList: [{ id: 1, name: '朋友1', alias: '老板' }, { id: 2, name: '朋友2' }], bothList: [], contactList: [], silentNotificationList: [{ targetId: 1, type: 1 }] }))
    vi.mocked(getDataSecond).mockResolvedValue(reply({ groupList: [{ id: 9, uid: ME, name: '新群', memberList: [] }] }))
    await look()
    // Friend 3 is missing from the new list, but the row stays and is only flagged with `remove`.
    expect(await select(UserTable)).toMatchObject([{ alias: '老板', disturb: 1, remove: 0 }, { disturb: 0, remove: 0 }, { name: '朋友3', remove: 1 }])
    expect((await findGroups()).map(({ id }) => id)).toEqual([9])
    // Group 1 is flagged as well and loses its mute setting, while the new group 9 doesn't get a
    // chat yet.
    expect(await db.all('SELECT type, sender, disturb, remove FROM Replys ORDER BY id')).toEqual([
      { type: 'chat', sender: 1, disturb: 1, remove: 0 },
      { type: 'chat', sender: 2, disturb: 0, remove: 0 },
      { type: 'chat', sender: 3, disturb: 0, remove: 1 },
      { type: 'group', sender: 1, disturb: 0, remove: 1 },
    ])

    // The first response lacks a remark that the user sets on this device meanwhile, so it must not be stored.
    vi.mocked(getData).mockImplementationOnce(async () => {
      // Runs while the request is under way. The outdated reply below would remove friend 2, so
      // the refresh has to ask again and gets the reply set here.
      await setUserAlias(2, '同桌')
      vi.mocked(getData).mockResolvedValue(reply({ friendList: [{ id: 2, name: '朋友2', alias: '同桌' }], bothList: [], contactList: [] }))
      return reply({ friendList: [], bothList: [], contactList: [] })
    })
    await look()
    expect(await select(UserTable, { remove: 0 })).toMatchObject([{ alias: '同桌' }])
    // The last replies have no `silentNotificationList`. A missing list must leave mute settings
    // alone, unlike an empty one, so chat 1 stays muted.
    expect(await select(ReplyTable, { disturb: 1 })).toMatchObject([{ sender: 1 }])
  }
  finally {
    vi.useRealTimers()
  }
})

it('isn\'t complete if half of the data is missing or the user signs out', async () => {
  // The friends arrive but the groups don't, and half of the data must not count as complete.
  vi.mocked(getDataSecond).mockRejectedValueOnce(new Error('no answer'))
  await expect(fetchAndStoreInitialData(ME)).rejects.toThrow('no answer')
  expect(hasStoredContacts(ME)).toBe(false)

  // Closes the database while the reply is on its way, as signing out does.
  vi.mocked(getDataSecond).mockImplementationOnce(async () => {
    await terminate()
    return reply({})
  })
  await expect(fetchAndStoreInitialData(ME)).rejects.toThrow()
  expect(getItem(`${ME}_FILLED`)).toBeUndefined()
})

it('notices when the browser has deleted the database', async () => {
  const other = 8
  // Sets the mark for a user who has no database yet, which looks the same as a database deleted
  // by the browser.
  setItem(`${other}_FILLED`, true)
  await signInForTest(other, '周行')
  expect(hasStoredContacts(other)).toBe(false)
  // Now the database exists before the sign-in, so the mark is believed, although no contacts were
  // ever stored in it.
  setItem(`${other}_FILLED`, true)
  await terminate()
  await signInForTest(other, '周行')
  expect(hasStoredContacts(other)).toBe(true)
})
