import type { Database, SqlValue } from '../database'
import type { TableDefinition } from '../definition'
import { defaultOf } from '../definition'
import { InboxTable } from '../inboxTable'
import { initTable } from '../initTable'
import { ChatappendixTable, MessageTable, UNSENT } from '../messageTables'

const BATCH_SIZE = 1000
/** Gives up on a table after this many failures in a row. */
const MAX_FAILURES = 500

/** Whether the table definition itself is damaged */
const isTableMissing = (error: unknown) => /no such table/.test(String(error))

/** Copies all readable rows of a table. On errors, halves the range to skip only the damaged part. */
async function copyTable({ name, columns }: TableDefinition, from: Database, to: Database, condition = 'true', values: SqlValue[] = []): Promise<void> {
  const read = `SELECT rowid AS place, * FROM ${name} NOT INDEXED WHERE rowid BETWEEN ? AND ? AND ${condition} ORDER BY rowid LIMIT ?`
  const names = Object.keys(columns)
  const ranges: [first: number, last: number][] = [[0, Number.MAX_SAFE_INTEGER]]
  for (let failures = 0; ranges.length && failures < MAX_FAILURES;) {
    const [first, last] = ranges.shift()!
    // Don't read beyond the range, because the damage may start there.
    const limit = Math.min(BATCH_SIZE, last - first + 1)
    const rows = await from.all<Record<string, SqlValue>>(read, [first, last, ...values, limit]).catch(error => isTableMissing(error) ? [] : undefined)
    if (!rows) {
      failures++
      const middle = Math.floor((first + last) / 2)
      if (first < last)
        ranges.push([first, middle], [middle + 1, last])
      continue
    }
    failures = 0
    if (!rows.length)
      continue
    // An old file may lack newer columns.
    await to.batch([{
      sql: `INSERT OR IGNORE INTO ${name} (${names}) VALUES (${names.map(() => '?')})`,
      rows: rows.map(row => names.map(column => column in row ? row[column] : defaultOf(columns[column]))),
    }])
    if (rows.length === BATCH_SIZE)
      ranges.unshift([Number(rows.at(-1)!.place) + 1, last])
  }
}

/**
 * Copies all readable data from a damaged database. Unsent messages come first, because the storage may run out and
 * they exist nowhere else.
 */
export async function copyReadableData(from: Database, to: Database, tables: readonly TableDefinition[] = initTable): Promise<void> {
  await copyTable(tables.find(({ name }) => name === MessageTable.name)!, from, to, UNSENT, [from.userId])
  const first: TableDefinition[] = [ChatappendixTable, InboxTable]
  for (const table of [...first, ...tables.filter(table => !first.includes(table))])
    await copyTable(table, from, to)
}
