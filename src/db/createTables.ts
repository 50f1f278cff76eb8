/*
 * Turns the table definitions into SQL and runs it as one batch, so a failure leaves none of the
 * new tables behind. Columns become declarations, then each table yields its own statement
 * followed by those for its indexes, which need the table first.
 */
import type { Column, TableDefinition } from './definition'
import type { Database, Statement } from './engine'
import { initTable } from './initTable'

const TYPES = { number: 'INTEGER', string: 'varchar(255)' }

/**
 * Unset flags drop out in the filter. SQLite accepts AUTOINCREMENT only right after PRIMARY KEY,
 * so keep this order.
 */
function declare([name, column]: [string, Column]): string {
  return [
    name,
    TYPES[column.dataType],
    column.notNull && 'NOT NULL',
    column.primaryKey && 'PRIMARY KEY',
    column.autoIncrement && 'AUTOINCREMENT',
    column.unique && 'UNIQUE',
  ].filter(Boolean).join(' ')
}

function create({ name, columns, uniqueTogether, indexes = {} }: TableDefinition): Statement[] {
  return [
    `CREATE TABLE IF NOT EXISTS ${name} (${Object.entries(columns).map(declare).join(', ')})`,
    ...uniqueTogether ? [`CREATE UNIQUE INDEX IF NOT EXISTS ${name}_I ON ${name} (${uniqueTogether.join(', ')})`] : [],
    ...Object.entries(indexes).map(([index, what]) => `CREATE INDEX IF NOT EXISTS ${index} ON ${name} ${what}`),
  ].map(sql => ({ sql }))
}

/** Creates what a new user's database lacks; tables that stand keep their rows. */
export async function createTables(database: Database): Promise<void> {
  await database.batch(initTable.flatMap(create))
}
