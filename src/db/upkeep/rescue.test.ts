/*
 * Damages databases on purpose and checks what the next start makes of them. Most tests sign in,
 * store messages, ruin pages or set the damage mark, then call `terminate` and `initDb` to go
 * through a real restart. They judge the result by the message texts that are left and by the
 * records `_FILES` and `_FILLED`. The last test calls `rescue` directly, with table definitions
 * that have grown.
 */
import type { Database } from '../engine'
import { expect, it, vi } from 'vitest'
import { ownMessage } from '@/data/messages/messageRow'
import { insertMessage } from '@/data/messages/messages'
import { storeMessages } from '@/data/messages/receive'
import { signInForTest } from '@/data/testAccount'
import { getItem, setItem } from '@/store/cache'
import { damaged } from '../connection'
import { someNumber } from '../definition'
import { open } from '../drivers/memory'
import { DatabaseBusy } from '../engine'
import { initTable } from '../initTable'
import { MessageTable } from '../messageTables'
import { initDb, terminate } from '../session'
import { markDamaged } from './openWhole'
import { prepareTables } from './prepareTables'
import { rescue } from './rescue'
import { firstFile } from './testing'

/**
 * Each test adds its own offset to this id, so that files and stored records of one test don't
 * reach another.
 */
const ME = 960
const FRIEND = 8
/**
 * Three times the number of rows that `rescue` reads at once, so that copying has to go on after a
 * full portion.
 */
const COUNT = 3000

/**
 * Reads the whole table, so a single unreadable page makes it fail. The set disregards order, but
 * would also hide duplicates: texts must be distinct where its size is counted.
 */
const contents = async (db: Database) => new Set((await db.all<{ content: string }>('SELECT content FROM Messages')).map(({ content }) => content))

/** Writes nonsense over the pages that hold these, as a failing disk does. */
const ruin = (db: Database, pages: string) => db.all(`UPDATE sqlite_dbpage SET data = randomblob(length(data)) WHERE pgno IN (${pages})`)

it.each([
  { user: ME, damagedPages: [5, 6, 15] },
  // Behind the damage lie more rows than are read at once.
  { user: ME + 10, damagedPages: [5, 6] },
])('saves what can be read of a file with damaged pages $damagedPages, puts it aside, and begins a new one', async ({ user: ME, damagedPages }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const db = await signInForTest(ME, '林夏')
  // Set by hand, so that the test can see the restart remove it once chats are lost.
  setItem(`${ME}_FILLED`, true)
  const packet = (id: number) => ({ id, action: '0', sender: FRIEND, receiver: ME, content: `第${id}句`, format: 0, timestamp: id })
  await storeMessages(Array.from({ length: COUNT }, (_, index) => packet(index + 1)))
  await insertMessage(ownMessage({ action: '0', sender: ME, receiver: FRIEND, extra: ME, content: '还没发出', format: 0, uuid: 'unsent', timestamp: COUNT + 1, loading: 1 }))
  // In a table's leaf pages each cell is one row, so `ncell` tells how many rows are lost with a
  // page.
  const pages = await db.all<{ pageno: number, ncell: number }>(`SELECT pageno, ncell FROM dbstat WHERE name = 'Messages' AND pagetype = 'leaf' ORDER BY pageno`)
  const bad = damagedPages.map(place => pages[place])
  await ruin(db, bad.map(({ pageno }) => pageno).join())
  await terminate()

  const reopened = await initDb(ME, open)
  await expect(contents(reopened)).rejects.toMatchObject({ name: 'DatabaseDamaged' })
  expect(damaged.value).toBe(ME)
  // Without this mark, the next start would open file 0 again, as its tables can still be
  // prepared. With it, the start begins at file 1 and copies from file 0.
  markDamaged(ME)
  await terminate()

  const mended = await initDb(ME, open)
  const kept = await contents(mended)
  expect(kept).toContain('还没发出')
  // Exactly the rows on the ruined pages may be missing. If these held 40, 40 and 50 rows, 3001 -
  // 130 = 2871 texts would remain.
  expect(kept.size).toBe(COUNT + 1 - bad.reduce((sum, { ncell }) => sum + ncell, 0))
  expect(getItem(`${ME}_FILES`)).toEqual({ aside: 1, lost: true })
  expect(getItem(`${ME}_FILLED`)).toBeUndefined()
  expect(damaged.value).toBeUndefined()

  // From now on it is the user's file.
  await mended.run('DELETE FROM Messages')
  // If the next start opened file 0 or copied from it again, the deleted messages would be back.
  await terminate()
  expect(await contents(await initDb(ME, open))).toEqual(new Set())
})

it('puts nothing aside when it is the device that can\'t read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = ME + 2
  const tried: unknown[] = []
  const blind = async (_: number, aside?: number) => {
    tried.push(aside)
    throw new Error('Failed in openOrCreateDatabase Cannot open the DB')
  }
  await expect(initDb(user, blind)).rejects.toMatchObject({ name: 'DatabaseDamaged' })
  // After three files in a row it gives up. The error leaves `openWhole` before anything is
  // recorded, so the next start begins at 0 again.
  expect(tried).toEqual([0, 1, 2])
  expect(getItem(`${user}_FILES`)).toBeUndefined()
})

it('saves nothing from under another tab that still writes into the file', async () => {
  const user = ME + 3
  await signInForTest(user, '林夏')
  await insertMessage(ownMessage({ action: '0', sender: user, receiver: FRIEND, extra: user, content: '还没发出', format: 0, uuid: 'unsent', timestamp: 1, loading: 1 }))
  markDamaged(user)
  // File 0 is busy, while file 1 opens normally. The mark makes the start open file 1 first, so
  // the error only comes up when the old data is to be copied.
  const elsewhere = (_: number, aside?: number) => aside ? open(user, aside) : Promise.reject(new DatabaseBusy())
  await terminate()
  // The record still says `damaged` with `aside: 0` after this, which is why the next start tries
  // the same copy again.
  await expect(initDb(user, elsewhere)).rejects.toMatchObject({ name: 'DatabaseBusy' })
  // Once that tab is closed, all of it is there.
  expect(await contents(await initDb(user, open))).toEqual(new Set(['还没发出']))
})

it('lets its user in when nothing of the file is a database any more', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = ME + 1
  const db = await signInForTest(user, '林夏')
  // Page 1 holds the file header and the root of the schema, so not even the table names can be
  // read.
  await ruin(db, '1')
  await terminate()
  // No mark was set: preparing file 0 fails at once, and the same start moves on to file 1.
  const fresh = await initDb(user, open)
  expect(await contents(fresh)).toEqual(new Set())
  expect(getItem(`${user}_FILES`)).toEqual({ aside: 1, lost: true })
})

it('fills columns that a damaged file of the first version lacks, and passes over tables that are gone', async () => {
  // Two columns the old file lacks: `edited` has a default in its definition, `likes` has none and
  // is expected as -1.
  const grown = { ...MessageTable, columns: { ...MessageTable.columns, edited: { ...someNumber, default: 0 }, likes: someNumber } }
  const tables = initTable.map(table => table === MessageTable ? grown : table)
  const [former, fresh] = [await firstFile(ME + 4), await open(ME + 5)]
  await prepareTables(fresh, [], tables)
  const kept = await former.all<object>('SELECT * FROM Messages')
  for (const { name } of initTable.filter(table => table !== MessageTable))
    await former.run(`DROP TABLE ${name}`)

  // Spied on only now, so that the reads and drops above don't count.
  const read = vi.spyOn(former, 'all')
  await rescue(former, fresh, tables)
  expect(await fresh.all('SELECT * FROM Messages')).toEqual(kept.map(row => ({ ...row, edited: 0, likes: -1 })))
  // A missing table must cost one read. If it were treated as damage, its range would be halved
  // again and again, up to 500 failures for each table.
  expect(read.mock.calls.length).toBeLessThan(2 * initTable.length)
})
