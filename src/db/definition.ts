import type { SqlValue } from './database'

export interface Column {
  dataType: 'number' | 'string'
  notNull?: boolean
  primaryKey?: boolean
  autoIncrement?: boolean
  unique?: boolean
  /** The value for rows without one, also for those written before the column was added; -1 or '' if undefined */
  default?: string | number
}

/** The value of a column that isn't given; columns are never NULL. */
export const defaultOf = ({ dataType, default: given = dataType === 'number' ? -1 : '' }: Column): SqlValue => given

export interface TableDefinition {
  name: string
  /** In the same order as in the database file */
  columns: Record<string, Column>
  /** Columns whose combination of values must be unique */
  uniqueTogether?: readonly string[]
  /** Additional indexes: the name and the indexed expressions */
  indexes?: Record<string, string>
}

/** A row as read from the table */
export type RowOf<Table extends TableDefinition> = {
  -readonly [Name in keyof Table['columns']]: Table['columns'][Name]['dataType'] extends 'number' ? number : string
}

/** A row to be written. Servers may send numbers as strings and flags as booleans, and omit fields. */
export type NewRow<Table extends TableDefinition> = {
  [Name in keyof Table['columns']]?: SqlValue | boolean
}

export const number = { dataType: 'number' } as const
export const string = { dataType: 'string' } as const
export const requiredNumber = { dataType: 'number', notNull: true } as const
export const requiredString = { dataType: 'string', notNull: true } as const
/** Assigned by SQLite */
export const localId = { dataType: 'number', notNull: true, primaryKey: true, autoIncrement: true } as const
export const serverId = { dataType: 'number', primaryKey: true } as const
