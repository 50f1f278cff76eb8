import { open } from '../src/db/browser'
import { contract } from '../src/db/contract'

/** Runs in the page that `store.spec.ts` opens. */
export function keepContract(name: string): Promise<void> {
  return contract[name](open)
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
