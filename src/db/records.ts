import type { Where } from './conditions'
import type { Column, NewRow, RowOf, TableDefinition } from './definition'
import type { Database, SqlValue, Statement } from './engine'
import { plainName } from '@/common/foreign'
import { IN_LIST, list, whereClause } from './conditions'
import { defaultOf } from './definition'
import { database } from './session'

function stored(column: Column, value: unknown): SqlValue {
  if (value === undefined)
    return defaultOf(column)
  if (column.dataType === 'string')
    return value ? String(value) : ''
  const number = Number(value)
  return Number.isNaN(number) ? defaultOf(column) : number
}

const NAMES = new Set(['name', 'alias'])
/** Names lose the marks that would reverse the text behind them. */
const kept = (name: string, column: Column, value: unknown): SqlValue => {
  const text = stored(column, value)
  return NAMES.has(name) && typeof text === 'string' ? plainName(text) : text
}

/** The database counts the others itself. */
const storedColumns = (table: TableDefinition) => Object.entries(table.columns).filter(([, column]) => !column.autoIncrement)

function insertion(table: TableDefinition, rows: NewRow<TableDefinition>[], known: 'REPLACE' | 'IGNORE'): Statement {
  const columns = storedColumns(table)
  return {
    sql: `INSERT OR ${known} INTO ${table.name} (${columns.map(([name]) => name)}) VALUES (${columns.map(() => '?')})`,
    rows: rows.map(row => columns.map(([name, column]) => kept(name, column, row[name]))),
  }
}

/** Writes rows, each in the place of a known one with the same key. Answers the id of the last. */
export async function insert<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  return (await db.batch([insertion(table, rows, 'REPLACE')])).lastId
}

/** Writes the rows whose key isn't known yet and leaves the others as they are. Answers the id of the last new one. */
export async function insertNew<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  const { changes, lastId } = await db.batch([insertion(table, rows, 'IGNORE')])
  return changes ? lastId : null
}

/**
 * Writes of these rows only those that differ from what is there: pages read again where something has changed, and
 * nowhere else. With `others: 'go'` the table then holds them alone.
 */
export async function align<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], others: 'go' | 'stay', db: Database): Promise<void> {
  const columns = storedColumns(table).map(([name]) => name)
  const known = await db.all<Record<string, SqlValue>>(`SELECT rowid AS place, ${columns} FROM ${table.name}`)
  const places = new Map(known.map(row => [JSON.stringify(columns.map(name => row[name])), Number(row.place)]))
  const { sql, rows: wanted = [] } = insertion(table, rows, 'REPLACE')
  const fresh = wanted.filter(row => !places.delete(JSON.stringify(row)))
  if (others === 'go' && places.size)
    await db.run(`DELETE FROM ${table.name} WHERE rowid ${IN_LIST}`, [list([...places.values()])])
  if (fresh.length)
    await db.batch([{ sql, rows: fresh }])
}

export function select<Table extends TableDefinition>(table: Table, where: Where<Table> = {}, db = database()): Promise<RowOf<Table>[]> {
  const { sql, values } = whereClause(table, where)
  return db.all(`SELECT * FROM ${table.name}${sql}`, values)
}

export async function selectFirst<Table extends TableDefinition>(table: Table, where: Where<Table>, db = database()): Promise<RowOf<Table> | undefined> {
  const { sql, values } = whereClause(table, where)
  const [row] = await db.all<RowOf<Table>>(`SELECT * FROM ${table.name}${sql} LIMIT 1`, values)
  return row
}

/** New values; `{ '+': 1 }` adds. */
export type Changed<Table extends TableDefinition> = { [Name in keyof Table['columns']]?: SqlValue | boolean | { '+': number } }

/** Changes every row that matches; fields that the table doesn't have are left out. */
export async function update<Table extends TableDefinition>(table: Table, where: Where<Table>, changed: Changed<Table>, db = database()): Promise<number> {
  const fields = Object.entries(changed).filter(([name, value]) => value !== undefined && Object.hasOwn(table.columns, name))
  if (!fields.length)
    return 0
  const set = fields.map(([name, value]) => value !== null && typeof value === 'object'
    ? { sql: `${name} = ${name} + ?`, value: value['+'] }
    : { sql: `${name} = ?`, value: kept(name, table.columns[name], value) })
  const { sql, values } = whereClause(table, where)
  const { changes } = await db.run(`UPDATE ${table.name} SET ${set.map(part => part.sql).join(', ')}${sql}`, [...set.map(part => part.value), ...values])
  return changes
}

export async function remove<Table extends TableDefinition>(table: Table, where: Where<Table>, db = database()): Promise<void> {
  const { sql, values } = whereClause(table, where)
  await db.run(`DELETE FROM ${table.name}${sql}`, values)
}

export function clear(table: TableDefinition, db = database()): Promise<void> {
  return remove(table, {}, db)
}
