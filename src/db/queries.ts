import type { Where } from './conditions'
import type { Database, SqlValue, Statement } from './database'
import type { Column, RowInput, RowOf, TableDefinition } from './definition'
import { removeDirectionMarks } from '@/common/untrusted'
import { createWhereClause, IN_LIST, toJsonList } from './conditions'
import { database } from './currentDatabase'
import { defaultValueOf } from './definition'

function toSqlValue(column: Column, value: unknown): SqlValue {
  if (value === undefined)
    return defaultValueOf(column)
  if (column.dataType === 'string')
    return value ? String(value) : ''
  const number = Number(value)
  return Number.isNaN(number) ? defaultValueOf(column) : number
}

const NAME_COLUMNS = new Set(['name', 'alias'])
/** Converts a value for a column. Names lose control characters, which could reverse the text shown after them. */
const toStoredValue = (name: string, column: Column, value: unknown): SqlValue => {
  const text = toSqlValue(column, value)
  return NAME_COLUMNS.has(name) && typeof text === 'string' ? removeDirectionMarks(text) : text
}

/** Columns that an insert fills in: all except automatic ids, which SQLite assigns */
const storedColumns = (table: TableDefinition) => Object.entries(table.columns).filter(([, column]) => !column.autoIncrement)

function createInsert(table: TableDefinition, rows: RowInput<TableDefinition>[], onConflict: 'REPLACE' | 'IGNORE'): Statement {
  const columns = storedColumns(table)
  return {
    sql: `INSERT OR ${onConflict} INTO ${table.name} (${columns.map(([name]) => name)}) VALUES (${columns.map(() => '?')})`,
    rows: rows.map(row => columns.map(([name, column]) => toStoredValue(name, column, row[name]))),
  }
}

/** Inserts rows or replaces those with the same key. Returns the id of the last one. */
export async function insert<Table extends TableDefinition>(table: Table, rows: RowInput<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  return (await db.batch([createInsert(table, rows, 'REPLACE')])).lastId
}

/** Inserts rows unless their key exists already. Returns the id of the last new one. */
export async function insertMissingRows<Table extends TableDefinition>(table: Table, rows: RowInput<Table>[], db = database()): Promise<number | null> {
  if (!rows.length)
    return null
  const { changes, lastId } = await db.batch([createInsert(table, rows, 'IGNORE')])
  return changes ? lastId : null
}

/**
 * Makes a table contain these rows. Writes only those that differ from the stored ones, so that pages don't update
 * without a change. `others` says whether stored rows that aren't among them are deleted.
 */
export async function syncRows<Table extends TableDefinition>(table: Table, rows: RowInput<Table>[], others: 'delete' | 'keep', db: Database): Promise<void> {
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
  const { sql, values } = createWhereClause(table, where)
  return db.all(`SELECT * FROM ${table.name}${sql}`, values)
}

export async function selectFirst<Table extends TableDefinition>(table: Table, where: Where<Table>, db = database()): Promise<RowOf<Table> | undefined> {
  const { sql, values } = createWhereClause(table, where)
  const [row] = await db.all<RowOf<Table>>(`SELECT * FROM ${table.name}${sql} LIMIT 1`, values)
  return row
}

/** New values for columns. `{ '+': 1 }` adds 1 to the current value. */
export type UpdateValues<Table extends TableDefinition> = { [Name in keyof Table['columns']]?: SqlValue | boolean | { '+': number } }

/** Updates all matching rows and returns their number. Fields that aren't columns are ignored. */
export async function update<Table extends TableDefinition>(table: Table, where: Where<Table>, changed: UpdateValues<Table>, db = database()): Promise<number> {
  const fields = Object.entries(changed).filter(([name, value]) => value !== undefined && Object.hasOwn(table.columns, name))
  if (!fields.length)
    return 0
  const set = fields.map(([name, value]) => value !== null && typeof value === 'object'
    ? { sql: `${name} = ${name} + ?`, value: value['+'] }
    : { sql: `${name} = ?`, value: toStoredValue(name, table.columns[name], value) })
  const { sql, values } = createWhereClause(table, where)
  const { changes } = await db.run(`UPDATE ${table.name} SET ${set.map(part => part.sql).join(', ')}${sql}`, [...set.map(part => part.value), ...values])
  return changes
}

export async function remove<Table extends TableDefinition>(table: Table, where: Where<Table>, db = database()): Promise<void> {
  const { sql, values } = createWhereClause(table, where)
  await db.run(`DELETE FROM ${table.name}${sql}`, values)
}

export function clear(table: TableDefinition, db = database()): Promise<void> {
  return remove(table, {}, db)
}
