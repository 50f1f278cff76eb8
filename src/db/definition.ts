import type { SqlValue } from './database'

export interface Column {
  dataType: 'number' | 'string'
  notNull?: boolean
  primaryKey?: boolean
  autoIncrement?: boolean
  unique?: boolean
  /** The column's value in rows that don't set it or are older than the column; if missing, -1 or '' */
  default?: string | number
}

/** The value stored when a new row doesn't set the column: its default, otherwise -1 or ''. Columns are never NULL. */
export const defaultValueOf = ({ dataType, default: given = dataType === 'number' ? -1 : '' }: Column): SqlValue => given

export interface TableDefinition {
  name: string
  columns: Record<string, Column>
  /** Columns whose combination of values must be unique */
  uniqueTogether?: readonly string[]
  /** Further indexes: their names and the indexed expressions, optionally with a `WHERE` */
  indexes?: Record<string, string>
}

/** A row as read from the table */
export type RowOf<Table extends TableDefinition> = {
  -readonly [Name in keyof Table['columns']]: Table['columns'][Name]['dataType'] extends 'number' ? number : string
}

/** A row to be written. Servers may send numbers as strings and flags as booleans, and omit fields. */
export type RowInput<Table extends TableDefinition> = {
  [Name in keyof Table['columns']]?: SqlValue | boolean
}

export const integer = { dataType: 'number' } as const
export const string = { dataType: 'string' } as const
export const requiredInteger = { dataType: 'number', notNull: true } as const
export const requiredString = { dataType: 'string', notNull: true } as const
/** An id assigned by SQLite, which means nothing on other devices */
export const localId = { dataType: 'number', notNull: true, primaryKey: true, autoIncrement: true } as const
export const serverId = { dataType: 'number', primaryKey: true } as const
