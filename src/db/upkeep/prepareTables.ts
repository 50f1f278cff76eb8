import type { Column, TableDefinition } from '../definition'
import type { Database, Statement } from '../engine'
import { initTable } from '../initTable'
import { STEPS } from './steps'

const TYPES = { number: 'INTEGER', string: 'varchar(255)' }

function declare([name, column]: [string, Column]): string {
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

function create({ name, columns, uniqueTogether, indexes = {} }: TableDefinition): Statement[] {
  return [
    `CREATE TABLE IF NOT EXISTS ${name} (${Object.entries(columns).map(declare).join(', ')})`,
    ...uniqueTogether ? [`CREATE UNIQUE INDEX IF NOT EXISTS ${name}_I ON ${name} (${uniqueTogether.join(', ')})`] : [],
    ...Object.entries(indexes).map(([index, what]) => `CREATE INDEX IF NOT EXISTS ${index} ON ${name} ${what}`),
  ].map(sql => ({ sql }))
}

/** Makes the tables of any file what they are today, wholly or not at all. Answers whether the file was empty. */
export function prepareTables(database: Database, steps = STEPS, tables = initTable): Promise<boolean> {
  return database.transaction(async (tx) => {
    const isNew = !(await tx.all('SELECT name FROM sqlite_master LIMIT 1')).length
    const [{ user_version: taken }] = await tx.all<{ user_version: number }>('PRAGMA user_version')
    const missing = isNew ? [] : steps.slice(taken)
    await tx.batch([...missing.flat().map(sql => ({ sql })), ...tables.flatMap(create)])
    // A file that a newer app has left keeps its count.
    if (taken < steps.length)
      await tx.all(`PRAGMA user_version = ${steps.length}`)
    return isNew
  })
}
