import { openDatabaseFile } from '../src/db/drivers/browser'
import { driverTests } from '../src/db/drivers/driverTests'
import { MessageTable } from '../src/db/messageTables'
import { insert } from '../src/db/queries'
import { openOrRepair } from '../src/db/upkeep/openOrRepair'
import { damageDatabase } from './damageDatabase'

/** Runs a contract test of the database driver. This file runs in the page that `store.spec.ts` opens. */
export function runDriverTest(name: string): Promise<void> {
  return driverTests[name](openDatabaseFile)
}

/** Returns the error when more is written than the browser allows. */
export async function fillStorage(): Promise<string> {
  const db = await openDatabaseFile(8)
  try {
    await db.run('CREATE TABLE IF NOT EXISTS Notes (text TEXT)')
    for (let count = 0; count < 30; count++)
      await db.run('INSERT INTO Notes VALUES (?)', ['x'.repeat(1_000_000)])
    return 'stored'
  }
  catch (error) {
    return (error as Error).name
  }
  finally {
    await db.close()
  }
}

/** Adds a row to a test table of the browser's database. Returns the number of rows, or the name of the error. */
export async function insertTestRow(): Promise<number | string> {
  try {
    const db = await openDatabaseFile(7)
    await db.run('CREATE TABLE IF NOT EXISTS Notes (id INTEGER PRIMARY KEY)')
    return (await db.run('INSERT INTO Notes DEFAULT VALUES')).lastId
  }
  catch (error) {
    return (error as Error).name
  }
}

/** Writes before and after the browser invalidates the open files, which the test simulates. Returns what is stored. */
export async function writeAfterInvalidation(): Promise<number[]> {
  const db = await openDatabaseFile(9)
  await db.run('CREATE TABLE Notes (id INTEGER PRIMARY KEY)')
  const insert = (id: number) => db.run('INSERT INTO Notes VALUES (?)', [id])
  await insert(1)
  new BroadcastChannel('invalidate files').postMessage('')
  // The files are invalid once a change fails.
  while (await db.run('UPDATE Notes SET id = 1').then(() => true, () => false));
  await insert(2)
  await db.transaction(tx => tx.run('INSERT INTO Notes VALUES (3)'))
  const rows = await db.all<{ id: number }>('SELECT id FROM Notes ORDER BY id')
  await db.close()
  return rows.map(({ id }) => id)
}

let lastUser = 20

/** Returns what can still be read from a database whose first bytes are lost. */
export async function readAfterDamage(bytes: number): Promise<string[]> {
  const userId = ++lastUser
  const db = await openOrRepair(userId, openDatabaseFile)
  const row = { type: 'chat', action: '0', receiver: 8, format: 0 }
  await insert(MessageTable, [{ ...row, messageId: 1, name: '', sender: 8, content: '明早七点出发' }, { ...row, messageId: 2, name: '', sender: userId, content: '还没发出', loading: 1 }], db)
  await db.close()
  await damageDatabase({ userId, bytes })
  const mended = await openOrRepair(userId, openDatabaseFile)
  const rows = await mended.all<{ content: string }>('SELECT content FROM Messages ORDER BY id')
  await mended.close()
  return rows.map(({ content }) => content)
}
