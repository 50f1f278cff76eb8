import type { TableDefinition } from '../definition'
import type { Database, SqlValue } from '../engine'
import { defaultOf } from '../definition'
import { InboxTable } from '../inboxTable'
import { initTable } from '../initTable'
import { ChatappendixTable, MessageTable, UNSENT } from '../messageTables'

const PORTION = 1000
/** After so many failures in a row nothing more is expected of a table. */
const MOST_FAILURES = 500

/** The damage has taken the table itself: no part of it can be read. */
const isGone = (error: unknown) => /no such table/.test(String(error))

/** Brings over what can still be read of a table: where it can't, in ever smaller parts around the damage. */
async function bringOver({ name, columns }: TableDefinition, from: Database, to: Database, which = 'true', values: SqlValue[] = []): Promise<void> {
  const read = `SELECT rowid AS place, * FROM ${name} NOT INDEXED WHERE rowid BETWEEN ? AND ? AND ${which} ORDER BY rowid LIMIT ?`
  const names = Object.keys(columns)
  const parts: [first: number, last: number][] = [[0, Number.MAX_SAFE_INTEGER]]
  for (let failures = 0; parts.length && failures < MOST_FAILURES;) {
    const [first, last] = parts.shift()!
    // Nobody looks behind the last row that is wanted: the damage may begin there.
    const most = Math.min(PORTION, last - first + 1)
    const rows = await from.all<Record<string, SqlValue>>(read, [first, last, ...values, most]).catch(error => isGone(error) ? [] : undefined)
    if (!rows) {
      failures++
      const middle = Math.floor((first + last) / 2)
      if (first < last)
        parts.push([first, middle], [middle + 1, last])
      continue
    }
    failures = 0
    if (!rows.length)
      continue
    // A file that was never brought to the tables of today lacks their newer columns.
    await to.batch([{
      sql: `INSERT OR IGNORE INTO ${name} (${names}) VALUES (${names.map(() => '?')})`,
      rows: rows.map(row => names.map(column => column in row ? row[column] : defaultOf(columns[column]))),
    }])
    if (rows.length === PORTION)
      parts.unshift([Number(rows.at(-1)!.place) + 1, last])
  }
}

/** Saves from a damaged database what nobody else has first: there may not be room for all of it. */
export async function rescue(from: Database, to: Database, tables: readonly TableDefinition[] = initTable): Promise<void> {
  await bringOver(tables.find(({ name }) => name === MessageTable.name)!, from, to, UNSENT, [from.userId])
  const first: TableDefinition[] = [ChatappendixTable, InboxTable]
  for (const table of [...first, ...tables.filter(table => !first.includes(table))])
    await bringOver(table, from, to)
}
