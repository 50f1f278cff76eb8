/*
 * Tests how data is saved from damaged database files, with in-memory databases in place of real
 * ones. Most tests fill or damage a user's file, close it and call `initDb` again, because
 * recovery happens while opening. They then check the remaining messages and the user's `_FILES`
 * entry in the cache. Each test case has its own user ids, counted from `ME`, so that files and
 * cache entries don't mix.
 */
import type { Database } from '../database'
import { expect, it, vi } from 'vitest'
import { createOwnMessageRow } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { signInForTest } from '@/data/testAccount'
import { getItem, setItem } from '@/store/cache'
import { damagedDatabaseOf } from '../connection'
import { initDb, terminate } from '../currentDatabase'
import { DatabaseBusy } from '../database'
import { requiredInteger } from '../definition'
import { openMemoryDatabase } from '../drivers/memory'
import { initTable } from '../initTable'
import { MessageTable } from '../messageTables'
import { copyReadableData } from './copyReadableData'
import { markDatabaseDamaged } from './openOrRepair'
import { prepareTables } from './prepareTables'
import { createFirstVersionFile } from './testing'

const ME = 960
const FRIEND = 8
const COUNT = 3000

/**
 * A set ignores order but merges equal texts, so its size counts messages only while each text is
 * unique.
 */
const contents = async (db: Database) => new Set((await db.all<{ content: string }>('SELECT content FROM Messages')).map(({ content }) => content))

/** Overwrites pages with random data, like a failing disk. */
const damagePages = (db: Database, pages: string) => db.all(`UPDATE sqlite_dbpage SET data = randomblob(length(data)) WHERE pgno IN (${pages})`)

// The numbers are zero-based positions among the leaf pages of `Messages`, not page numbers: 5 is
// the sixth leaf.
it.each([
  { user: ME, damagedPages: [5, 6, 15] },
  // More rows than one batch follow after the damage.
  { user: ME + 10, damagedPages: [5, 6] },
])('recovers readable data from damaged pages $damagedPages into a new file', async ({ user: ME, damagedPages }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const db = await signInForTest(ME, '林夏')
  // Set here only to check below that recovery removes it.
  setItem(`${ME}_FILLED`, true)
  const packet = (id: number) => ({ id, action: '0', sender: FRIEND, receiver: ME, content: `第${id}句`, format: 0, timestamp: id })
  await storeMessagesAndUpdateChats(Array.from({ length: COUNT }, (_, index) => packet(index + 1)))
  await insertMessage(createOwnMessageRow({ action: '0', sender: ME, receiver: FRIEND, extra: ME, content: '还没发出', format: 0, uuid: 'unsent', timestamp: COUNT + 1, loading: 1 }))
  // Must be read before the damage. On a leaf page of a table, `ncell` is the number of rows,
  // which tells how many messages each damaged page costs.
  const pages = await db.all<{ pageno: number, ncell: number }>(`SELECT pageno, ncell FROM dbstat WHERE name = 'Messages' AND pagetype = 'leaf' ORDER BY pageno`)
  const bad = damagedPages.map(place => pages[place])
  await damagePages(db, bad.map(({ pageno }) => pageno).join())
  // Without closing, `initDb` would return the database that is already open for this user.
  await terminate()

  // Opening still succeeds here; the damage only shows when a query reaches the bad pages.
  const reopened = await initDb(ME, openMemoryDatabase)
  await expect(contents(reopened)).rejects.toMatchObject({ name: 'DatabaseDamaged' })
  expect(damagedDatabaseOf.value).toBe(ME)
  markDatabaseDamaged(ME)
  await terminate()

  const mended = await initDb(ME, openMemoryDatabase)
  const kept = await contents(mended)
  expect(kept).toContain('还没发出')
  // All messages outside the damaged pages must survive. If the bad pages held 60 rows, 3001 - 60
  // = 2941 would remain.
  expect(kept.size).toBe(COUNT + 1 - bad.reduce((sum, { ncell }) => sum + ncell, 0))
  expect(getItem(`${ME}_FILES`)).toEqual({ aside: 1, lost: true })
  expect(getItem(`${ME}_FILLED`)).toBeUndefined()
  expect(damagedDatabaseOf.value).toBeUndefined()

  // The new file is used from now on.
  await mended.run('DELETE FROM Messages')
  // If the old file were opened or copied again, the deleted messages would be back.
  await terminate()
  expect(await contents(await initDb(ME, openMemoryDatabase))).toEqual(new Set())
})

it('replaces no file if the device itself can\'t read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = ME + 2
  const tried: unknown[] = []
  // Fails for every file and records which ones were tried.
  const blind = async (_: number, aside?: number) => {
    tried.push(aside)
    throw new Error('Failed in openOrCreateDatabase Cannot open the DB')
  }
  await expect(initDb(user, blind)).rejects.toMatchObject({ name: 'DatabaseDamaged' })
  // File 0 and two further ones fail alike, so no switch to another file may be saved.
  expect(tried).toEqual([0, 1, 2])
  expect(getItem(`${user}_FILES`)).toBeUndefined()
})

it('doesn\'t recover data while another tab is writing to the file', async () => {
  const user = ME + 3
  await signInForTest(user, '林夏')
  await insertMessage(createOwnMessageRow({ action: '0', sender: user, receiver: FRIEND, extra: user, content: '还没发出', format: 0, uuid: 'unsent', timestamp: 1, loading: 1 }))
  markDatabaseDamaged(user)
  // Only file 0 is busy. Another file could be opened, yet recovery has to stop instead of
  // starting without the old data.
  const elsewhere = (_: number, aside?: number) => aside ? openMemoryDatabase(user, aside) : Promise.reject(new DatabaseBusy())
  await terminate()
  await expect(initDb(user, elsewhere)).rejects.toMatchObject({ name: 'DatabaseBusy' })
  // Once that tab is closed, all data is available.
  expect(await contents(await initDb(user, openMemoryDatabase))).toEqual(new Set(['还没发出']))
})

it('opens a new database if nothing in the old file is readable', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = ME + 1
  const db = await signInForTest(user, '林夏')
  // Page 1 holds the header and the schema of an SQLite file, so without it no table can be found.
  await damagePages(db, '1')
  await terminate()
  const fresh = await initDb(user, openMemoryDatabase)
  expect(await contents(fresh)).toEqual(new Set())
  expect(getItem(`${user}_FILES`)).toEqual({ aside: 1, lost: true })
})

it('fills columns missing in old damaged files and skips missing tables', async () => {
  // Two columns that the old file lacks: `edited` has a default of its own, while `likes` gets -1,
  // the value for missing numbers.
  const grown = { ...MessageTable, columns: { ...MessageTable.columns, edited: { ...requiredInteger, default: 0 }, likes: requiredInteger } }
  const tables = initTable.map(table => table === MessageTable ? grown : table)
  const [former, fresh] = [await createFirstVersionFile(ME + 4), await openMemoryDatabase(ME + 5)]
  await prepareTables(fresh, [], tables)
  const kept = await former.all<object>('SELECT * FROM Messages')
  // Leaves `Messages` as the only table, so that the copy meets a missing one for each other
  // definition.
  for (const { name } of initTable.filter(table => table !== MessageTable))
    await former.run(`DROP TABLE ${name}`)

  // Spied on only now, so that the query for `kept` isn't counted.
  const read = vi.spyOn(former, 'all')
  await copyReadableData(former, fresh, tables)
  expect(await fresh.all('SELECT * FROM Messages')).toEqual(kept.map(row => ({ ...row, edited: 0, likes: -1 })))
  // With 26 tables, fewer than 52 reads are allowed, so a missing table mustn't lead to repeated
  // attempts.
  expect(read.mock.calls.length).toBeLessThan(2 * initTable.length)
})
