import type { SqlValue } from './engine'

export interface Column {
  dataType: 'number' | 'string'
  notNull?: boolean
  primaryKey?: boolean
  autoIncrement?: boolean
  unique?: boolean
  /** What rows hold that were written before the column came, and those that are given nothing; else -1 or the empty text */
  default?: string | number
}

/** What a column holds that is given nothing: no column is ever empty in the sense of the database. */
export const defaultOf = ({ dataType, default: given = dataType === 'number' ? -1 : '' }: Column): SqlValue => given

export interface TableDefinition {
  name: string
  /** In the order in which they stand in the file */
  columns: Record<string, Column>
  /** Columns of which no two rows hold the same values */
  uniqueTogether?: readonly string[]
  /** Further indexes: name, and what follows the table's name */
  indexes?: Record<string, string>
}

/** A row as it is read */
export type RowOf<Table extends TableDefinition> = {
  -readonly [Name in keyof Table['columns']]: Table['columns'][Name]['dataType'] extends 'number' ? number : string
}

/** A row to be written: servers send numbers as texts and flags as true or false, and leave fields out. */
export type NewRow<Table extends TableDefinition> = {
  [Name in keyof Table['columns']]?: SqlValue | boolean
}

export const number = { dataType: 'number' } as const
export const string = { dataType: 'string' } as const
export const someNumber = { dataType: 'number', notNull: true } as const
export const someString = { dataType: 'string', notNull: true } as const
/** The database counts these itself. */
export const localId = { dataType: 'number', notNull: true, primaryKey: true, autoIncrement: true } as const
export const serverId = { dataType: 'number', primaryKey: true } as const
