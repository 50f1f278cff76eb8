import { open } from '../src/db/drivers/browser'
import { contract } from '../src/db/drivers/contract'
import { MessageTable } from '../src/db/messageTables'
import { insert } from '../src/db/records'
import { openWhole } from '../src/db/upkeep/openWhole'
import { damage } from './damage'

/** Runs in the page that `store.spec.ts` opens. */
export function keepContract(name: string): Promise<void> {
  return contract[name](open)
}

/** What becomes of more than the browser has room for */
export async function fill(): Promise<string> {
  const db = await open(8)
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

/** How many notes the user has after one more, or why it couldn't be written */
export async function addNote(): Promise<number | string> {
  try {
    const db = await open(7)
    await db.run('CREATE TABLE IF NOT EXISTS Notes (id INTEGER PRIMARY KEY)')
    return (await db.run('INSERT INTO Notes DEFAULT VALUES')).lastId
  }
  catch (error) {
    return (error as Error).name
  }
}

let lastUser = 20

/** What can still be read of a database that has lost its first bytes */
export async function loseBeginning(bytes: number): Promise<string[]> {
  const userId = ++lastUser
  const db = await openWhole(userId, open)
  const row = { type: 'chat', action: '0', receiver: 8, format: 0 }
  await insert(MessageTable, [{ ...row, messageId: 1, name: '', sender: 8, content: '明早七点出发' }, { ...row, messageId: 2, name: '', sender: userId, content: '还没发出', loading: 1 }], db)
  await db.close()
  await damage({ userId, bytes })
  const mended = await openWhole(userId, open)
  const rows = await mended.all<{ content: string }>('SELECT content FROM Messages ORDER BY id')
  await mended.close()
  return rows.map(({ content }) => content)
}
