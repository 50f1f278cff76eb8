/*
 * Brings a database file to the current table definitions whenever it is opened. Definitions
 * become `CREATE ... IF NOT EXISTS` statements, which run after the pending migrations. SQLite's
 * `user_version` holds the number of migrations that are done, and one transaction covers it all,
 * so a failure leaves tables and count as they were.
 */
import type { Database, Statement } from '../database'
import type { Column, TableDefinition } from '../definition'
import { initTable } from '../initTable'
import { MIGRATIONS } from './migrations'

const TYPES = { number: 'INTEGER', string: 'varchar(255)' }

/**
 * For example, a number with `notNull` and `default: 0` becomes `name INTEGER NOT NULL DEFAULT 0`.
 * The default 0 isn't filtered out, because its part is a non-empty string.
 */
function defineColumn([name, column]: [string, Column]): string {
  return [
    name,
    TYPES[column.dataType],
    column.notNull && 'NOT NULL',
    column.primaryKey && 'PRIMARY KEY',
    column.autoIncrement && 'AUTOINCREMENT',
    column.unique && 'UNIQUE',
    column.default !== undefined && `DEFAULT ${typeof column.default === 'string' ? `'${column.default}'` : column.default}`,
  ].filter(Boolean).join(' ')
}

/**
 * Leaves existing tables untouched, even if their columns differ from the definition.
 */
function createTable({ name, columns, uniqueTogether, indexes = {} }: TableDefinition): Statement[] {
  return [
    `CREATE TABLE IF NOT EXISTS ${name} (${Object.entries(columns).map(defineColumn).join(', ')})`,
    ...uniqueTogether ? [`CREATE UNIQUE INDEX IF NOT EXISTS ${name}_I ON ${name} (${uniqueTogether.join(', ')})`] : [],
    ...Object.entries(indexes).map(([indexName, expressions]) => `CREATE INDEX IF NOT EXISTS ${indexName} ON ${name} ${expressions}`),
  ].map(sql => ({ sql }))
}

/** Applies missing migrations and creates missing tables in one transaction. Returns whether the file was new. */
export function prepareTables(database: Database, migrations = MIGRATIONS, tables = initTable): Promise<boolean> {
  return database.transaction(async (tx) => {
    // Must be read before the batch below, which creates tables.
    const isNew = !(await tx.all('SELECT name FROM sqlite_master LIMIT 1')).length
    const [{ user_version: appliedCount }] = await tx.all<{ user_version: number }>('PRAGMA user_version')
    const pendingMigrations = isNew ? [] : migrations.slice(appliedCount)
    await tx.batch([...pendingMigrations.flat().map(sql => ({ sql })), ...tables.flatMap(createTable)])
    // A newer app may have applied more migrations to the file: keep its higher count.
    if (appliedCount < migrations.length)
      await tx.all(`PRAGMA user_version = ${migrations.length}`)
    return isNew
  })
}
