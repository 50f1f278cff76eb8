import type { Database, SqlValue } from '../database'
import type { TableDefinition } from '../definition'
import { defaultValueOf } from '../definition'
import { InboxTable } from '../inboxTable'
import { initTable } from '../initTable'
import { ChatappendixTable, IS_UNSENT, MessageTable } from '../messageTables'

const BATCH_SIZE = 1000
/** After this many failures in a row, the rest of the table counts as lost. */
const MAX_FAILURES = 500

/** Whether the damaged file lacks the table. Then reading smaller ranges is useless. */
const isTableMissing = (error: unknown) => /no such table/.test(String(error))

/**
 * Copies all readable rows of a table. If a range of rows can't be read, tries its halves, so that only the damaged
 * rows are lost.
 */
async function copyTable({ name, columns }: TableDefinition, from: Database, to: Database, condition = 'true', values: SqlValue[] = []): Promise<void> {
  const read = `SELECT rowid AS place, * FROM ${name} NOT INDEXED WHERE rowid BETWEEN ? AND ? AND ${condition} ORDER BY rowid LIMIT ?`
  const names = Object.keys(columns)
  const ranges: [first: number, last: number][] = [[0, Number.MAX_SAFE_INTEGER]]
  for (let failures = 0; ranges.length && failures < MAX_FAILURES;) {
    const [first, last] = ranges.shift()!
    // Requests no more rows than the range has ids. Otherwise SQLite would read on to the row after the range, which
    // may be damaged.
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
    // An old file may lack newer columns. They get their default values.
    await to.batch([{
      sql: `INSERT OR IGNORE INTO ${name} (${names}) VALUES (${names.map(() => '?')})`,
      rows: rows.map(row => names.map(column => column in row ? row[column] : defaultValueOf(columns[column]))),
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
  await copyTable(tables.find(({ name }) => name === MessageTable.name)!, from, to, IS_UNSENT, [from.userId])
  const priorityTables: TableDefinition[] = [ChatappendixTable, InboxTable]
  for (const table of [...priorityTables, ...tables.filter(table => !priorityTables.includes(table))])
    await copyTable(table, from, to)
}
