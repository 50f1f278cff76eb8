import type { Database } from '../database'
import { readFileSync } from 'node:fs'
import { openMemoryDatabase } from '../drivers/memory'

/** Creates an in-memory database with the tables and some data of the first published version of the app. */
export async function createFirstVersionFile(userId: number): Promise<Database> {
  const db = await openMemoryDatabase(userId)
  const sql = readFileSync('src/db/upkeep/first.sql', 'utf8')
  await db.batch(sql.trimEnd().split(/;\n/).map(statement => ({ sql: statement.replace(/;$/, '') })))
  return db
}
