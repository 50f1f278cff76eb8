import type { Database } from '../engine'
import { readFileSync } from 'node:fs'
import { open } from '../drivers/memory'

/** A file as the first published app has left it */
export async function firstFile(userId: number): Promise<Database> {
  const db = await open(userId)
  const sql = readFileSync('src/db/upkeep/first.sql', 'utf8')
  await db.batch(sql.trimEnd().split(/;\n/).map(statement => ({ sql: statement.replace(/;$/, '') })))
  return db
}
