import { open } from '../src/db/browser'
import { contract } from '../src/db/contract'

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
