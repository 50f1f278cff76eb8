import type { Where } from './conditions'
import type { Database, SqlValue, Statement } from './database'
import type { Column, NewRow, RowOf, TableDefinition } from './definition'
import { cleanName } from '@/common/untrusted'
import { IN_LIST, toJsonList, whereClause } from './conditions'
import { database } from './currentDatabase'
import { defaultOf } from './definition'

function toSqlValue(column: Column, value: unknown): SqlValue {
  if (value === undefined)
    return defaultOf(column)
  if (column.dataType === 'string')
    return value ? String(value) : ''
  const number = Number(value)
  return Number.isNaN(number) ? defaultOf(column) : number
}

const NAMES = new Set(['name', 'alias'])
/** Removes control characters from names that could reverse the text after them. */
const toStoredValue = (name: string, column: Column, value: unknown): SqlValue => {
  const text = toSqlValue(column, value)
  return NAMES.has(name) && typeof text === 'string' ? cleanName(text) : text
}

/** Columns that SQLite doesn't assign itself */
const storedColumns = (table: TableDefinition) => Object.entries(table.columns).filter(([, column]) => !column.autoIncrement)

function createInsert(table: TableDefinition, rows: NewRow<TableDefinition>[], onConflict: 'REPLACE' | 'IGNORE'): Statement {
  const columns = storedColumns(table)
  return {
    sql: `INSERT OR ${onConflict} INTO ${table.name} (${columns.map(([name]) => name)}) VALUES (${columns.map(() => '?')})`,
    rows: rows.map(row => columns.map(([name, column]) => toStoredValue(name, column, row[name]))),
  }
}

/** Inserts rows or replaces those with the same key. Returns the id of the last one. */
export async function insert<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  return (await db.batch([createInsert(table, rows, 'REPLACE')])).lastId
}

/** Inserts rows unless their key exists already. Returns the id of the last new one. */
export async function insertIfNew<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  const { changes, lastId } = await db.batch([createInsert(table, rows, 'IGNORE')])
  return changes ? lastId : null
}

/**
 * Inserts only rows that differ from the stored ones, so that pages update only after real changes. `others` says what
 * happens to all other rows.
 */
export async function syncRows<Table extends TableDefinition>(table: Table, rows: NewRow<Table>[], others: 'delete' | 'keep', db: Database): Promise<void> {
  const columns = storedColumns(table).map(([name]) => name)
  const existing = await db.all<Record<string, SqlValue>>(`SELECT rowid AS place, ${columns} FROM ${table.name}`)
  const rowIds = new Map(existing.map(row => [JSON.stringify(columns.map(name => row[name])), Number(row.place)]))
  const { sql, rows: newRows = [] } = createInsert(table, rows, 'REPLACE')
  const changedRows = newRows.filter(row => !rowIds.delete(JSON.stringify(row)))
  if (others === 'delete' && rowIds.size)
    await db.run(`DELETE FROM ${table.name} WHERE rowid ${IN_LIST}`, [toJsonList([...rowIds.values()])])
  if (changedRows.length)
    await db.batch([{ sql, rows: changedRows }])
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

/** New values; `{ '+': 1 }` adds to the current one. */
export type UpdateValues<Table extends TableDefinition> = { [Name in keyof Table['columns']]?: SqlValue | boolean | { '+': number } }

/** Updates all matching rows. Fields that aren't columns are ignored. */
export async function update<Table extends TableDefinition>(table: Table, where: Where<Table>, changed: UpdateValues<Table>, db = database()): Promise<number> {
  const fields = Object.entries(changed).filter(([name, value]) => value !== undefined && Object.hasOwn(table.columns, name))
  if (!fields.length)
    return 0
  const set = fields.map(([name, value]) => value !== null && typeof value === 'object'
    ? { sql: `${name} = ${name} + ?`, value: value['+'] }
    : { sql: `${name} = ?`, value: toStoredValue(name, table.columns[name], value) })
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
